/** Words that an English sentence needs and no German one has. */
const ENGLISH =
  /\b(the|is|are|were|not|no|of|to|for|from|with|without|and|or|than|this|that|your|you|has|have|had|does|did|do|must|could|cannot|can't|couldn't|doesn't|isn't|already|only|failed|failure|error|invalid|missing|unknown|unable|unsupported|unexpected|expected|required|returned|found|empty|denied)\b/i
const GERMAN =
  /[äöüß]|\b(der|die|das|den|dem|des|eine?[mnrs]?|keine?[mnrs]?|ist|sind|wurden?|wird|werden|nicht|und|oder|mit|von|zum?|zur|im|am|bei|auf|aus|es|hat|haben|fehlt|fehlen|noch|sich|konnten?|kann|gibt|schon|dieser?|ihr|dein)\b/i
/** Names may be of any language. */
const NAMES = /„[^“]*“|"[^"]*"|'[^']*'(?!\p{L})|\S*[\\/]\S*|\S+\.[a-z]\w{1,4}\b/giu

/** Whether a text was written for programmers: in English, as other programs speak. */
export function isEnglish(text: string): boolean {
  const words = text.replace(NAMES, '')
  return ENGLISH.test(words) && !GERMAN.test(words)
}
