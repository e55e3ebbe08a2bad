/** Half a minute of the other kinds of films, as a good writer would tell it: what the checks must let pass. */
export const NARRATIONS: readonly { kind: string; about: string; things: readonly string[]; text: string }[] =
  [
    {
      kind: 'doc',
      about: 'Die Himmelstreppe von Kirchberg',
      things: ['Treppe'],
      text: `Diese Treppe führt nirgendwohin. Vierzig Stufen aus Granit, dann kommt Luft.

1887 stand hier ein Wasserturm, und der Wärter stieg jeden Morgen hinauf. Als die Stadt Leitungen bekam, riss man den Turm ab. Die Treppe war zu schwer zum Wegtragen. Der letzte Wärter sagte: „Lasst sie stehen, ich gehe sie trotzdem.“

Seine Enkelin kehrt sie bis heute, jeden Samstag, von oben nach unten.`,
    },
    {
      kind: 'naturedoc',
      about: 'Eine Wasseramsel im Winter',
      things: ['Wasseramsel'],
      text: `Minus zwölf Grad, und der Bach ist das Einzige, was sich noch bewegt. Die Wasseramsel braucht bis zum Abend zweihundert Larven, sonst überlebt sie die Nacht nicht.

Sie läuft einfach hinein. Unter Wasser hält sie sich mit den Krallen am Kies fest und dreht Stein um Stein. Jeder Tauchgang kostet Wärme, die sie nicht hat.

Diesmal lohnt es sich. Morgen muss sie wieder los.`,
    },
    {
      kind: 'lesson',
      about: 'Warum Eis schwimmt',
      things: ['Eiswürfel'],
      text: `Wirf einen Stein ins Glas, er sinkt. Jetzt einen Eiswürfel: Der ist auch hart und fest, aber er schwimmt. Warum?

Füll eine Flasche bis zum Rand und stell sie ins Gefrierfach. Über Nacht platzt sie. Das Wasser ist also beim Frieren gewachsen, obwohl keins dazugekommen ist. Gleich viel Gewicht, mehr Platz: Das nennt man geringere Dichte.

Und jetzt du: Was passiert mit dem vollen Glas, wenn der Eiswürfel schmilzt? Nichts läuft über.`,
    },
    {
      kind: 'news',
      about: 'Die Schwimmhalle in Altendorf öffnet wieder',
      things: ['Schwimmhalle'],
      text: `Die Schwimmhalle in Altendorf öffnet am Montag wieder. Elf Monate lang war sie wegen eines Rohrbruchs geschlossen.

Nach Angaben der Stadt sind alle Leitungen erneuert. Der Schwimmverein hatte in dieser Zeit in der Nachbarstadt trainiert. „Wir haben sechzig Kinder verloren, die wollen wir zurückholen“, sagt die Trainerin.

Offen ist noch, wer die Sauna bezahlt. Darüber entscheidet der Rat im März.`,
    },
    {
      kind: 'travel',
      about: 'Ein Morgen auf dem Fischmarkt von Olhão',
      things: ['Fischmarkt'],
      text: `Du riechst den Markt zwei Straßen, bevor du ihn siehst: Salz, Diesel, nasses Holz. Es ist halb sieben, und die Möwen waren schneller als du.

Drinnen klatschen Sardinen auf Eis. Eine Frau mit gelben Handschuhen hält dir einen Tintenfisch hin, und plötzlich handelst du um etwas, das du nicht kochen kannst.

Am Kai brät ihn jemand für dich. Das Papier, in dem er lag, riecht noch im Zug nach Meer.`,
    },
  ]
