/** Words as people write them, at the start and at the end of which no letter stands. */
const words = (...alternatives: string[]) => `(?<![\\p{L}\\p{N}_])(?:${alternatives.join('|')})`
const END = '(?![\\p{L}\\p{N}_])'

const FILM = `(?:videos?|projects?|projekte?|versions?|versionen|edits?|schnitte?)${END}`

const ASKS_FOR_CUT = words(
  're-?edit',
  're-?cut',
  '(?:neu|nochmal)\\s*(?:schneid|bearbeit)',
  'umschneid',
  `new\\s+${FILM}`,
  `neue[sn]?\\s+${FILM}`,
  `edit${END}[^.]{0,30}(?<!\\p{L})again${END}`,
  `schneid[^.]{0,30}(?<!\\p{L})neu${END}`,
  `(?:another|one more|an? (?:more|different|second|further|other))\\s+${FILM}`,
  `noch (?:so )?ein(?:en)?\\s+(?:video|schnitt|clip)${END}`,
  `ein(?:en)?\\s+(?:weitere[ns]?|andere[ns]?|zweite[ns]?)\\s+(?:video|schnitt|clip)${END}`,
)
const ASKS_FOR_OTHER_SCENES = words(
  `(?:more|other|different)\\s+(?:scenes?|shots?|moments?|parts?)${END}`,
  `(?:other|different)\\s+clips${END}`,
  `(?:mehr|andere|weitere)\\s+(?:szenen|stellen|momente|ausschnitte|clips)${END}`,
)

/** Somebody who names a place of the timeline, or what goes there, wants that changed and no other film. */
const MEANS_TIMELINE = words(
  `(?:\\p{L}*spur|tracks?|hier|here|timeline|zeitleiste)${END}`,
  '(?:bei|ab|nach|vor|um|at|after|before)\\s+(?:sekunde\\s+|minute\\s+)?\\d',
  '\\d+:\\d\\d',
  `(?:am|ans|zum|an den|an das|at the|to the)\\s+(?:ende|anfang|schluss|beginn|end|start|beginning)${END}`,
  'an (?:dieser|der) stelle',
  '(?:füg|setz|leg|häng|pack|schieb|verschieb|zieh|lösch|entfern|teil|add|insert|append|put|move|delete|remove|split)\\p{L}*',
)

const wish = (...alternatives: string[]) => new RegExp(alternatives.join('|'), 'iu')
const wishUnless = (exception: string, ...alternatives: string[]) =>
  new RegExp(`^(?![^]*${exception})[^]*(?:${alternatives.join('|')})`, 'iu')

export const RECUT_ASKS = wishUnless(MEANS_TIMELINE, ASKS_FOR_CUT)
/** Asks for a new cut of the videos that the chat has. */
export const RECUT_WANTED = wishUnless(MEANS_TIMELINE, ASKS_FOR_CUT, ASKS_FOR_OTHER_SCENES)
/** An answer that says that a new cut is on its way. */
export const RECUT_CLAIMS =
  /projekt[^.]{0,40}(?:erstellt|angelegt)|(?:re-?cut|schnitt)[^.]{0,40}läuft|new project[^.]{0,40}created/i

const GENERATED = wish(
  words(
    'generier',
    `(?:ki|ai)[- ]video${END}`,
    `neue[sn]?\\s+(?:video)?material${END}`,
    `neue aufnahmen${END}`,
    `text[- ]to[- ]video${END}`,
    `from scratch${END}`,
    `von grund auf${END}`,
  ),
)
/** Whether somebody who has videos wants new pictures all the same. */
export const asksForGeneratedFootage = (text: string): boolean => GENERATED.test(text)

const KIND_OF_FILM =
  '\\p{L}*(?:video|film|clip|spot|trailer|reel|short|doku|dokumentation|vlog|geschichte|movie)s?'
/** "Mach mir ein kurzes Video über Wale": a whole film from nothing. */
export const FILM_WANTED = wishUnless(
  MEANS_TIMELINE,
  words(
    `(?:mach|erstell|produzier|dreh|generier|erzeug|bau|make|create|produce)\\p{L}*\\s+(?:\\p{L}+\\s+){0,2}(?:eine?n?|an?)\\s+(?:[\\p{L}\\d-]+\\s+){0,3}${KIND_OF_FILM}[^.]{0,40}?\\s(?:über|zu|zum|zur|von|vom|für|mit|in dem|in der|about|of|on|for)${END}`,
  ),
)

/** Changes that the editor makes; no clip is generated again for them. */
const EDITED = words(
  '(?:heller|dunkler|lauter|leiser|kürzer|länger|schneller|langsamer|größer|kleiner|schärfer|stumm|schwarz)',
  '(?:kürz|schneid|verschieb|lösch|entfern|dreh|spiegel|teil|tausch|blend)',
)
/** "Clip 3 stimmt nicht": one clip of an automatic film has to be made again. */
export const REWORK_WANTED = wishUnless(
  `(?:${EDITED}|${MEANS_TIMELINE})`,
  `${words('clip', 'szene', 'bild', 'shot')}\\s*\\d[^]*${words(
    'falsch',
    'wrong',
    'neu',
    'redo',
    'noch ?mal',
    'korrigier',
    'fix',
    `stimmt nicht${END}`,
    `sieht${END}[^]*(?<!\\p{L})aus${END}`,
  )}`,
)
