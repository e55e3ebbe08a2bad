/** Words that an English sentence needs, or that say a fault alone; German texts have none of them. */
const ENGLISH =
  /\b(the|is|are|were|not|no|of|to|for|from|with|without|and|or|than|this|that|your|you|has|have|had|does|did|do|must|could|cannot|can't|couldn't|doesn't|isn't|wasn't|won't|already|only|failed|failure|errors?|invalid|missing|unknown|unable|unsupported|unexpected|expected|requires|required|needs|returned|found|empty|denied|refused|exceeds?|exceeded|insufficient|unavailable|too|downloading|request|unauthorized|forbidden|timeout|exit|killed|went)\b/i
const GERMAN =
  /[äöüß]|\b(der|die|das|den|dem|des|eine?[mnrs]?|keine?[mnrs]?|ist|sind|wurden?|wird|werden|nichts?|und|oder|mit|von|zum?|zur|im|am|bei|auf|aus|es|hat|haben|fehlt|fehlen|noch|sich|konnten?|kann|gibt|schon|diese[mnrs]?|ihr|dein|nach|vor|ohne|gerade|hier|nur|datei|spur|ebene|projekt|weil|wenn|aber|durch|sie|du|ge\w{3,}(t|en)|\w{4,}(ungen|ung|lich|keit))\b/i
/** Names may be of any language. */
const NAMES = /„[^“”"]*[“”"]|"[^"]*"|'[^']*'(?!\p{L})|\S*[\\/]\S*|\S+\.[a-z]\w{1,4}\b/giu

/** What tells a fault from the title of a clip, which has its capitals. */
const FAULT =
  /^(Failed|Cannot|Can't|Could not|Couldn't|Unable|Invalid|Missing|Unknown|Unsupported|Unexpected) [a-z]|\b(failed|cannot|can't|couldn't|could not|unable|invalid|missing|unsupported|unexpected|required|returned|denied|refused|exceeded|timed out|went wrong|doesn't|isn't|(is|are|was|were|do|does|did|must|has|have) (not?|too|be))\b/

export const isGerman = (text: string): boolean => GERMAN.test(text.replace(NAMES, ''))

/** Whether a text was written for programmers: in English, as other programs speak. */
export const isEnglish = (text: string): boolean => ENGLISH.test(text.replace(NAMES, '')) && !isGerman(text)

/** The same of what stands behind a sentence of ours, which may as well be names. */
export const isEnglishFault = (text: string): boolean =>
  FAULT.test(text.replace(NAMES, '')) && isEnglish(text)
