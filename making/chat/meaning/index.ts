import { asksForClip } from './clip'
import { cutWanted, namesPlace } from './cut'
import { asksForChange } from './edit'
import { asksForFilm } from './film'
import { CONTINUE_PATTERN } from './goOn'
import { isInstead, namesSubject } from './subject'
import { isTalk } from './talk'

export { clipNumberIn } from './clip'
export { editsVideos } from './edit'
export { asksForGeneratedFootage } from './film'
export { asksToStop, CONTINUE_PATTERN, isForLater, triesAgain } from './goOn'
export { canMeanMusic } from './music'
export { isRequest } from './request'
export { isInstead } from './subject'
export { ordersPlainly, surely } from './sure'
export { isAside } from './talk'

/** What somebody wants who writes to the assistant. */
export type Meaning =
  /** An interrupted run goes on. */
  | 'continue'
  /** A whole film is made, from nothing. */
  | 'film'
  /** One clip of an automatic film is made again. */
  | 'clip'
  /** The videos of the chat are cut anew, or with other scenes. */
  | 'cut'
  | 'scenes'
  /** What is there changes. */
  | 'change'
  /** An answer is all that is wanted. */
  | 'talk'
  /** Nothing but what something is about. */
  | 'subject'

interface Known {
  /** The chat has videos of the user: another film is made of these. */
  hasFootage?: boolean
}

/** The one place that decides it. Nothing is read as an order that isn't clearly one. */
export function meaningOf(text: string, { hasFootage = false }: Known = {}): Meaning {
  const message = text.trim().normalize('NFC')
  if (CONTINUE_PATTERN.test(message)) return 'continue'
  if (asksForClip(message)) return 'clip'
  const cut = cutWanted(message)
  if (cut && hasFootage) return cut
  if (asksForFilm(message)) return 'film'
  if (cut) return cut
  if (isTalk(message)) return 'talk'
  return asksForChange(message) ? 'change' : 'subject'
}

/** Whether a message has one of these meanings, for those who wait for it. */
export const meaning = (wanted: readonly Meaning[], known?: Known) => ({
  test: (text: string): boolean => wanted.includes(meaningOf(text, known)),
})

interface Place {
  /** A film stands there, or is being made. */
  hasFilm: boolean
  /** Clips lie there, whoever made them. */
  hasClips?: boolean
  /** The message has videos with it. */
  bringsVideos?: boolean
  /** The request of a film that was stopped, declined or has failed: what follows may only change it. */
  unmade?: string | null
}

/** Whether a film is made of a message, where that is done: beside another one only if it is clearly asked for. */
export function ordersFilm(
  text: string,
  { hasFilm, hasClips = false, bringsVideos = false, unmade = null }: Place,
): boolean {
  const wish = meaningOf(text)
  const isNew = () =>
    (!hasClips && (unmade === null || text.trim() === unmade)) ||
    (namesSubject(text) && (unmade === null || !isInstead(text)))
  if (bringsVideos && !hasFilm) return !(hasClips && wish === 'change' && namesPlace(text))
  if (bringsVideos && (wish === 'cut' || asksForFilm(text, { bringsVideos }))) return true
  return wish === 'film' || (wish === 'subject' && !hasFilm && isNew())
}
