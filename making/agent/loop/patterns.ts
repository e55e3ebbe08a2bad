const START = '(?<![\\p{L}\\p{N}_])'
const END = '(?![\\p{L}\\p{N}_])'

const ENGLISH = [
  "let['’]?s",
  'let me(?! know)',
  '(?:next|now),? (?:i|we)',
  "i(?:['’]ll| will) now",
  "i(?:['’]ll| will) (?:add|create|draw|make|animate)",
  "then (?:i|we)(?:['’]ll| will)",
  'still (?:needs?|has|have) to be',
  '(?:is|are) still to be',
  'remains? to be',
]

const GERMAN = [
  'ich (?:werde|füge|erstelle|animiere)',
  'als nächstes',
  'jetzt (?:füge|erstelle|animiere|zeichne)',
  '(?:muss|müssen) noch',
  '(?:fehlt|fehlen) noch',
  'noch (?:zu )?(?:animieren|hinzufügen|erstellen)',
]

/** An answer that announces a further step instead of taking it. */
export const PROMISES_MORE = new RegExp(
  `${START}(?:(?:${ENGLISH.join('|')})${END}|${GERMAN.join('|')})`,
  'iu',
)

/** "Soll ich ihn noch animieren?" waits for the user's word. A question in quotes is none of the model's. */
export const ASKS_BACK = /\?(?=\s|$)/
