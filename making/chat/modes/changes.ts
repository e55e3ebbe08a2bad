const FIRST = '^(?:(?:bitte|please|jetzt|und|kannst du|could you)[\\s,]+)*'
const END = '(?![\\p{L}\\p{N}_])'

const CHANGES = [
  `${FIRST}(?:füg|setz|leg|häng|pack|schieb|verschieb|zieh|lösch|entfern|teil|kürz|schneid|trenn|blend|spiegel|tausch|ersetz|schreib|änder|färb|korrigier|exportier|add|insert|move|delete|remove|split|trim|cut|replace|change|export)\\p{L}*\\s`,
  `${FIRST}(?:mach|make)e?\\s+(?:bitte\\s+)?(?:de[nrm]|die|das|es|alle[sn]?|hier|the|it|all|(?:noch )?einen? (?:schnitt|titel|untertitel|übergang))${END}`,
  '(?<![\\p{L}\\p{N}_])(?:clip|szene|bild|shot|spur)\\s*\\d',
].map((pattern) => new RegExp(pattern, 'iu'))

/** Whether somebody speaks of a film that is there, and of no other one. */
export const asksForChange = (text: string): boolean => CHANGES.some((pattern) => pattern.test(text.trim()))
