import { clausesOf, NOT, PLACE, pattern, verbs, words } from './words'

const FILM = words('videos?', 'projects?', 'projekte?', 'versions?', 'versionen', 'edits?', 'schnitte?')
const ONE = words('ein(?:en)?')

const NEW_CUT = pattern(
  words(
    're-?edit\\p{L}*',
    're-?cut\\p{L}*',
    '(?:neu|nochmal)\\s*(?:schneid|bearbeit)\\p{L}*',
    'umschneid\\p{L}*',
  ),
  `${words('new', 'neue[sn]?')}\\s+${FILM}`,
  `${words('edit')}[^.]{0,30}${words('again')}`,
  `${verbs('schneid')}[^.]{0,30}${words('neu')}`,
  `${words('another', 'one more', 'an? (?:more|different|second|further|other)')}\\s+${FILM}`,
  `${words('noch (?:so )?ein(?:en)?')}\\s+${words('video', 'schnitt', 'clip')}`,
  `${ONE}\\s+${words('(?:weitere|andere|zweite)[ns]?')}\\s+${words('video', 'schnitt', 'clip')}`,
)
const OTHER_SCENES = pattern(
  `${words('more', 'other', 'different')}\\s+${words('scenes?', 'shots?', 'moments?', 'parts?')}`,
  words('(?:other|different)\\s+clips'),
  words('(?:mehr|andere|weitere)\\s+(?:szenen|stellen|momente|ausschnitte|clips)'),
)

const CHANGES_PLACES = pattern(
  `^${verbs(
    'füg|setz|leg|häng|pack|schieb|verschieb|zieh|lösch|entfern|teil',
    'add|insert|append|put|move|delete|remove|split',
  )}\\s`,
)
const place = pattern(PLACE)
const refuses = pattern(`${NOT}\\s+(?:\\p{L}+\\s+){0,3}$`)

/** "Häng das hinten dran": it belongs to what lies there. */
export const namesPlace = (text: string): boolean =>
  place.test(text) || clausesOf(text).some((clause) => CHANGES_PLACES.test(clause.text))

/** Whether the videos that a chat has are to be cut anew, and how that is said. */
export function cutWanted(text: string): 'cut' | 'scenes' | null {
  if (namesPlace(text)) return null
  const isWanted = (wish: RegExp) => {
    const found = wish.exec(text)
    return found !== null && !refuses.test(text.slice(0, found.index))
  }
  if (isWanted(NEW_CUT)) return 'cut'
  return isWanted(OTHER_SCENES) ? 'scenes' : null
}
