import { oneLine } from '@/common/basics'
/** What is read of a script's person, thing or place. */
export interface LookedUpEntity {
  id?: string
  name?: string
  kind?: string
  /** A named thing or person of the real world. */
  real?: boolean
  role?: string
  occupation?: string
  descriptor?: string
}

const LEADING =
  /^(?:(?:an?|the|some|one|two|three|several|many|this|that|these|those|his|her|their|its|our|my|der|die|das|den|dem|des|ein|eine[nmrs]?)\s+)+/i
const TRAILING =
  /\s(?:with|that|which|who|whose|wearing|holding|carrying|standing|sitting|lying|on top of|next to|in front of|behind|under|near|from|for|mit|auf|neben|vor|hinter|unter)(?!\p{L}).*$/iu

/** Search terms from the exact to the general: "red vintage bicycle with a basket" ends with "bicycle". */
export function searchTermsOf(text?: string | null): string[] {
  const plain = oneLine(
    (text ?? '')
      .replace(/\([^)]*\)/g, ' ')
      .replace(/["“”„'’]/g, '')
      .replace(/_+/g, ' '),
  ).replace(/[.,;:!?]+$/, '')
  const whole = plain.replace(LEADING, '').trim()
  const short = whole.replace(TRAILING, '').replace(/,.*$/, '').trim()
  const last = short.includes(' ') ? short.split(' ').at(-1)! : ''
  return [...new Set([whole, short, last])].filter((term) => term.length >= 3)
}

export function entitySearchTerms({ kind, name, id, real, role, occupation }: LookedUpEntity): string[] {
  if (kind !== 'character') return searchTermsOf(name || id)
  return searchTermsOf(role || occupation || (real ? name : ''))
}
