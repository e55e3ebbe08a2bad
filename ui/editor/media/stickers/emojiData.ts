/** The emoji of each category, with the words by which they are found. */
export const EMOJI: Readonly<Record<string, string>> = {
  Smileys:
    '😀 grinsen|😃 froh|😄 lachen|😁 strahlen|😆 lachen|😅 erleichtert|😂 tränen lachen|🤣 kugeln lachen|🙂 lächeln|😉 zwinkern|😊 freundlich|😇 engel|🥰 verliebt herz|😍 herzaugen verliebt|🤩 begeistert sterne|😘 kuss|😋 lecker|😜 frech zunge|🤪 verrückt|🤑 geld|🤗 umarmen|🤭 kichern|🤫 leise psst|🤔 nachdenken|🤐 still|😐 neutral|😏 grinsen|🙄 augen rollen|😬 verlegen|😌 entspannt|😴 schlafen|😷 krank maske|🤒 fieber|🤯 explodieren|🥳 feiern party|😎 cool sonnenbrille|🤓 streber|😕 verwirrt|😮 staunen|😳 rot|🥺 bitte|😢 traurig weinen|😭 heulen|😱 schrei angst|😤 wütend|😡 zornig rot|🤬 fluchen|😈 teufel|💀 schädel tot|🤡 clown|👻 gespenst|👽 alien|🤖 roboter',
  Hände:
    '👍 daumen hoch gut|👎 daumen runter schlecht|👏 klatschen applaus|🙌 hurra|🙏 danke beten|🤝 handschlag|👋 winken hallo|✋ stopp|👌 perfekt ok|🤞 daumen drücken|🤘 rock|🤙 ruf an|👈 links zeigen|👉 rechts zeigen|👆 oben zeigen|👇 unten zeigen|☝ achtung|✊ faust|👊 faust stoß|💪 stark muskel|🫶 herz hände|👀 augen schauen|🧠 gehirn|👂 ohr|👄 mund',
  'Tiere & Natur':
    '🐶 hund|🐱 katze|🐭 maus|🐰 hase|🦊 fuchs|🐻 bär|🐼 panda|🐯 tiger|🦁 löwe|🐮 kuh|🐷 schwein|🐸 frosch|🐵 affe|🐔 huhn|🐧 pinguin|🦉 eule|🦄 einhorn|🐝 biene|🦋 schmetterling|🐢 schildkröte|🐙 krake|🐬 delfin|🐳 wal|🌵 kaktus|🌲 baum tanne|🌴 palme|🍀 glück klee|🌹 rose|🌻 sonnenblume|🌸 blüte|🌍 erde welt|🌙 mond|⭐ stern|🌟 stern leuchten|☀ sonne|⛅ wolke|🌧 regen|⚡ blitz|❄ schnee|🔥 feuer|🌊 welle meer|🌈 regenbogen',
  Essen:
    '🍎 apfel|🍌 banane|🍓 erdbeere|🍒 kirsche|🍉 melone|🍋 zitrone|🥑 avocado|🥕 karotte|🌶 chili scharf|🍞 brot|🥐 croissant|🧀 käse|🥚 ei|🍔 burger|🍟 pommes|🍕 pizza|🌭 hotdog|🌮 taco|🥗 salat|🍝 pasta nudeln|🍣 sushi|🍪 keks|🎂 torte geburtstag|🍩 donut|🍫 schokolade|🍦 eis|☕ kaffee|🍵 tee|🍺 bier|🍷 wein|🥂 sekt anstoßen|🍹 cocktail',
  'Freizeit & Reisen':
    '⚽ fußball|🏀 basketball|🎾 tennis|🏆 pokal sieg|🥇 gold medaille|🎯 ziel|🎮 spiel|🎲 würfel|🎨 kunst malen|🎬 film klappe|🎤 mikrofon singen|🎧 kopfhörer|🎸 gitarre|🎹 klavier|🥁 trommel|🚗 auto|🚌 bus|🚲 fahrrad|✈ flugzeug|🚀 rakete|🚢 schiff|🏠 haus|🏖 strand|⛰ berg|🏕 zelt|🗺 karte',
  Dinge:
    '📷 kamera foto|🎥 kamera film|📱 handy|💻 computer|⌨ tastatur|💡 idee lampe|🔋 batterie|🔑 schlüssel|🔒 schloss|🔔 glocke|📣 megafon|📢 lautsprecher|⏰ wecker|⌛ zeit|📅 kalender|📌 stecknadel|📍 ort|📈 steigen|📉 fallen|💰 geld|💎 diamant|🎁 geschenk|🎈 ballon|🎉 konfetti party|📚 bücher|✏ stift|✂ schere|🛒 einkaufen|🔧 werkzeug|💣 bombe',
  Symbole:
    '❤ herz rot|🧡 herz orange|💛 herz gelb|💚 herz grün|💙 herz blau|💜 herz lila|🖤 herz schwarz|💔 herz gebrochen|💯 hundert|✅ haken richtig|❌ kreuz falsch|❗ achtung ausrufezeichen|❓ frage|⚠ warnung|🚫 verboten|💥 knall|💫 schwindel|💤 schlaf|💬 sprechblase|💭 gedanke|🎵 note musik|➡ pfeil rechts|⬅ pfeil links|⬆ pfeil oben|⬇ pfeil unten|🔴 kreis rot|🟢 kreis grün|🆕 neu|🆗 ok|🔝 top',
}

/**
 * Turns the text of one category into pairs for display and search, in the order of the text. The
 * bar parts the entries and the first blank in an entry parts the emoji from its words, so neither
 * may stand inside an emoji, and no blank may follow a bar. '😀 grinsen|😃 froh' gives 😀 with
 * 'grinsen' and 😃 with 'froh'. A bar at the end of the text would add a pair of two empty strings.
 */
export const emojiOf = (text: string): { emoji: string; words: string }[] =>
  text.split('|').map((entry) => {
    // Later blanks belong to the words: '😂 tränen lachen' keeps 'tränen lachen' whole. An entry
    // needs at least one blank; without it this is -1, and the slices below would cut the last
    // code unit off the emoji and take the entire entry as words.
    const space = entry.indexOf(' ')
    // Positions count UTF-16 units: in '😀 grinsen' the emoji fills 0 and 1, the blank is at 2 and
    // the words start at 3.
    return { emoji: entry.slice(0, space), words: entry.slice(space + 1) }
  })
