/*
 * Turns the looks gathered for one slot into records with a score, and sorts them. The same
 * sorting tells whether looking may stop and gives finalOrder its start, which then adds the
 * candidates nobody looked at and applies the slot's wish for clips or pictures. Nothing is
 * stored: each call computes anew from the shared Looking, so results change as looks come in.
 */
import { judgedFit, strangerTalking } from '../fit/judged'
import { hasPrintedText } from '../fit/printed'
import { PICTURE_FITS, pictureBeforeClips, relevantToSlot } from '../fit/usable'
import { isUnused } from '../session'
import { isAboutPersons, listOf, namedTerms, slotWant } from '../slot'
import type { ClipCandidate, InsertSlot, LookedCandidate, Wish } from '../types'
import type { Looking } from './looking'

const USUAL_FIT = 5

/** What is known of a candidate; its place in the order by words counts a little. */
export function recordOf(
  { slot, looks, shownBefore }: Looking,
  c: ClipCandidate,
  rankShare = 0,
): LookedCandidate {
  const look = looks.get(c) ?? { fit: null, shows: '' }
  const judged = judgedFit(slot, c, look, shownBefore)
  const { matchesSubject } = look
  const subject = matchesSubject === undefined ? 0 : (0.02 * (matchesSubject - 5)) / 5
  // The first of four judged 5 gets 0.4 + 0.3 = 0.7, and so does the last judged 10 with 0.1 +
  // 0.6. The subject then tips the scale by 0.02 at most. An unjudged candidate counts as a 5.
  return { ...look, c, judged, score: 0.4 * rankShare + (0.6 * (judged ?? USUAL_FIT)) / 10 + subject }
}

const isAboutNamedPerson = (slot: InsertSlot) =>
  namedTerms(slot).length > 0 && (/^person$/i.test(String(slot.named_kind ?? '')) || isAboutPersons(slot))

export function sortedLooks(looking: Looking): LookedCandidate[] {
  const { slot, seen } = looking
  const isList = listOf(slot) !== null
  const wantsNamed = isAboutNamedPerson(slot)
  /** Each of these goes before all that follow. */
  const rows = (one: LookedCandidate) => [
    !one.watermark,
    !hasPrintedText(one),
    isList && Boolean(one.showsItem),
    wantsNamed && Boolean(one.named),
  ]
  return seen
    .map((c, at) => recordOf(looking, c, (seen.length - at) / seen.length))
    .sort((a, b) => {
      const [ofA, ofB] = [rows(a), rows(b)]
      // The first row in which the two differ decides, and the one with true goes first. The score
      // counts only when all rows agree, so a high score can't make up for a watermark.
      const first = ofA.findIndex((value, at) => value !== ofB[at])
      return first < 0 ? b.score - a.score : Number(ofB[first]) - Number(ofA[first])
    })
}

export const showsItem = ({ slot, seen, looks }: Looking): boolean =>
  listOf(slot) === null || seen.some((one) => looks.get(one)?.showsItem)

/** Whether somebody may stop looking: only for what the insert will really take. */
export const someFits = (looking: Looking): boolean =>
  sortedLooks(looking).some(
    (one) =>
      !one.watermark &&
      !hasPrintedText(one) &&
      (listOf(looking.slot) === null || one.showsItem) &&
      (one.judged ?? 0) >= PICTURE_FITS &&
      relevantToSlot(looking.slot, one) &&
      isUnused(looking.taken, one.c),
  )

/**
 * Keeps the order within both groups, which lets finalOrder apply one rule after another without
 * losing the earlier ones.
 */
const first = <T>(list: readonly T[], isFirst: (one: T) => boolean): T[] => [
  ...list.filter(isFirst),
  ...list.filter((one) => !isFirst(one)),
]

export const wishedFirst = (list: readonly ClipCandidate[], want: Wish) =>
  first(list, ({ kind }) => kind === want)

export function finalOrder(looking: Looking, rest: readonly ClipCandidate[]): ClipCandidate[] {
  const { slot, looks } = looking
  const want = slotWant(slot)
  const looked = sortedLooks(looking)
  const wished = wishedFirst([...looked.map(({ c }) => c), ...rest], want)
  // Puts clips whose part is known not to be clean last; an unset partClean is no reason to move
  // one.
  const steady =
    want === 'video'
      ? first(wished, ({ kind, partClean }) => kind !== 'video' || partClean !== false)
      : wished
  // The step before also put those clips behind the pictures. This brings them back ahead of the
  // pictures, but still after the other clips.
  const clipsFirst = wishedFirst(steady, want)
  const isStranger = (one: ClipCandidate) => {
    const look = looks.get(one)
    return look !== undefined && strangerTalking(slot, look)
  }
  // Strangers who talk go last, even a picture that was just moved to the front. Candidates
  // without a look are not held back.
  return first(pictureBeforeClips(want, clipsFirst, looked), (one) => !isStranger(one))
}
