/*
 * Gets candidates ready for a vision model: fills in missing facts of videos, has their frames
 * made, loads the pictures and, when a sheet drawer is given, draws them as numbered tiles. The
 * candidates run side by side, and each leaves its list in looking.pictures, which the numbering
 * and the tiles read afterwards. A picture that can't be loaded is left out, and a sheet that
 * can't be drawn makes the pictures go singly.
 */
import { messageOf } from '@/common/basics'
import { isCancel, unlessStopped } from '@/making/model'
import { siteOf } from '../candidates'
import { inLane, withPictureRetry } from '../session'
import { drawSheets } from '../sheets'
import type { ClipCandidate } from '../types'
import { videoFrames } from '../video/frames'
import type { Looking } from './looking'

/** A picture as the model takes it, loaded once for all slots; null when it can't be loaded. */
async function lookPicture(address: string, { deps, clock }: Looking): Promise<string | null> {
  const { readPicture, session } = deps
  if (!readPicture || address.startsWith('data:')) return address
  const known = session.pictures.get(address)
  if (known) {
    clock.reused++
    return known
  }
  const started = Date.now()
  const read = () => withPictureRetry(() => readPicture(address))
  const loading = inLane(session.lanes, `picture ${siteOf(address)}`, read).catch((error) => {
    session.pictures.delete(address)
    if (isCancel(error)) throw error
    console.warn(
      '[webClipSearch] Bild für die Bildprüfung nicht ladbar:',
      address.slice(0, 120),
      messageOf(error),
    )
    return null
  })
  // The promise itself is stored, with no await since the lookup above, so another slot asking
  // meanwhile shares this load. A failure removes the entry again: those already waiting get null,
  // a later request tries anew.
  session.pictures.set(address, loading)
  const picture = await loading
  clock.pictures++
  clock.picturesMs += Date.now() - started
  return picture
}

async function learnOf(candidate: ClipCandidate, { deps }: Looking) {
  if (candidate.kind !== 'video' || candidate.thumbnail || !deps.videoInfo) return
  const facts = await deps.videoInfo(candidate.url).catch(unlessStopped(null))
  if (!facts) return
  candidate.thumbnail = facts.thumbnail || null
  candidate.duration = facts.duration || candidate.duration
  candidate.title ||= facts.title
  candidate.description ||= facts.description
  candidate.info = facts
}

async function loadPictures(candidate: ClipCandidate, looking: Looking) {
  await learnOf(candidate, looking)
  await videoFrames(looking.slot, candidate, looking.deps)
  const { frames, thumbnail } = candidate
  const addresses = frames ?? (thumbnail ? [thumbnail] : [])
  const loaded = await Promise.all(addresses.map((address) => lookPicture(address, looking)))
  // Set even when nothing loaded, since prepare reads the entry without checking that it exists.
  looking.pictures.set(
    candidate,
    loaded.filter((picture) => picture !== null),
  )
}

/** There are no sheets when the pictures go one by one. */
export async function prepare(candidates: readonly ClipCandidate[], looking: Looking) {
  await Promise.all(candidates.map((one) => loadPictures(one, looking)))
  const { pictures, deps, clock } = looking
  const framed = candidates.filter((one) => pictures.get(one)!.length > 0)
  // Numbers are given after the empty ones are dropped, and the tile labels below count the same
  // list. With A (three frames), B (nothing) and C (one picture), A is p1 and C is p2, and the
  // labels are 1, 1, 1, 2.
  const named = framed.map((candidate, at) => ({ key: `p${at + 1}`, candidate }))
  if (!deps.contactSheet || framed.length === 0) return { named, sheets: null }
  const tiles = framed.flatMap((one, at) => pictures.get(one)!.map((url) => ({ url, label: String(at + 1) })))
  const started = Date.now()
  const sheets = await drawSheets(tiles, deps.contactSheet, 'sheet').catch(
    unlessStopped(null, '[webClipSearch] Kontaktbogen nicht gezeichnet, die Bilder gehen einzeln:'),
  )
  if (sheets) {
    clock.sheets += sheets.length
    clock.sheetsMs += Date.now() - started
    looking.usedSheets = true
  }
  return { named, sheets }
}
export type Batch = Awaited<ReturnType<typeof prepare>>
