/*
 * Works through an insert's ranked candidates until one can be imported into the project. Each
 * attempt reserves the candidate's address in the session, checks it against the looks already
 * made and a closer one, and then imports it; a failure is listed among those tried. The session's
 * address and hash sets are shared between inserts, so an address has to be reserved before the
 * first await. A file whose hash is taken is held back while unused candidates remain.
 */
import { messageOf } from '@/common/basics'
import { isCancel } from '@/making/model'
import type { SearchDeps } from '../deps/types'
import { NOT_RELEVANT, refusalOf, relevantToSlot } from '../fit/usable'
import type { Looked } from '../look'
import { candidateAddress, isUnused, settleShown, unusedFirst } from '../session'
import type { ClipCandidate, SlotPick } from '../types'
import { type Imported, importCandidate } from './import'
import { nothingTaken, type Search, takenPick } from './report'

interface Take extends Omit<Search, 'ordered' | 'looked' | 'tried' | 'taken'> {
  looks: Looked
  projectPath: string
}

/** Takes the first candidate that passes its checks; one that another insert has only when nothing else is left. */
export async function takeForSlot(
  { looks, projectPath, ...about }: Take,
  deps: SearchDeps,
): Promise<SlotPick> {
  const { slot } = about
  const { taken } = deps.session
  const { ordered, looked, closeLook, canSee } = looks
  const search: Search = { ...about, ordered, looked, taken, tried: [] }
  const { tried } = search
  const refusal = async (candidate: ClipCandidate) => {
    const known = looked.find(({ c }) => c === candidate)
    // Nothing that a closer look finds would help.
    if (known && !relevantToSlot(slot, known)) return NOT_RELEVANT
    const record = await closeLook(candidate)
    deps.signal?.throwIfAborted()
    return refusalOf(slot, candidate, record, canSee())
  }
  // The first import whose hash was already taken, kept as a fallback in case nothing unused works
  // out.
  let same: { candidate: ClipCandidate; file: Imported } | null = null
  /** What was only tried doesn't stay in the project. */
  const drop = ({ media }: Imported) => void deps.removeAsset?.(projectPath, media.id).catch(() => {})
  const settle = (candidate: ClipCandidate, file: Imported, twice: boolean) => {
    if (file.media.hash) taken.hashes.add(file.media.hash)
    // The fallback is removed once another file wins. When the fallback itself is settled, both
    // are the same object and it must stay.
    if (same && same.file !== file) drop(same.file)
    const shows = looked.find(({ c }) => c === candidate)?.shows ?? ''
    settleShown(taken, slot, { candidate, shows })
    return takenPick(search, candidate, file, twice)
  }

  let left = [...ordered]
  while (left.length > 0) {
    const candidate = unusedFirst(left, taken)[0]!
    left = left.filter((one) => one !== candidate)
    const isNew = isUnused(taken, candidate)
    const address = candidateAddress(candidate)
    // Kept before anything is awaited, so that no other insert takes it meanwhile.
    if (isNew) taken.keys.add(address)
    try {
      const reason = await refusal(candidate)
      if (reason) throw new Error(reason)
      const file = await importCandidate(slot, candidate, projectPath, deps)
      const { hash } = file.media
      const isCopy = Boolean(hash && taken.hashes.has(hash))
      // A copy is accepted at once when no unused candidate is left to try.
      if (!isCopy || !left.some((one) => isUnused(taken, one)))
        return settle(candidate, file, !isNew || isCopy)
      if (!same) same = { candidate, file }
      else {
        drop(file)
        tried.push({ c: candidate, error: 'the same picture as another insert' })
      }
    } catch (error) {
      // Only a reservation made in this round is undone; an address that was taken before must
      // stay reserved.
      if (isNew) taken.keys.delete(address)
      if (isCancel(error)) throw error
      tried.push({ c: candidate, error: messageOf(error) })
    }
  }
  if (same) return settle(same.candidate, same.file, true)
  settleShown(taken, slot, null)
  return nothingTaken(search)
}
