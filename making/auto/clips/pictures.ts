import { acceptsStartFrame, keepsFirstFrame } from '@/common/generation'
import type { Picture } from '@/common/media'
import { type PlannedShot, shownSeconds } from '@/making/script'
import type { FramePosition } from '../deps'
import { lineSeconds } from '../facts'
import { loadReferenceImage } from '../manifest'
import { newcomers } from '../prompts/carryOver'
import { readShot } from '../prompts/seen'
import type { ShotAsset } from '../records'
import type { ClipWork } from './work'

/** Nobody sees less as a jump. */
const HARDLY_S = 0.1

/** Who a chain shows, for engines that are told it with every clip. */
export interface ChainIdentity {
  shotId: string
  picture: Picture
}

/** A picture of a clip as it was made, in its shape and before its movement was smoothed; null when it can't be had. */
export const frameOfShot = async (
  { raw, path }: ShotAsset,
  position: FramePosition,
  { deps }: Pick<ClipWork, 'deps'>,
): Promise<Picture | null> => (await deps.frameOf?.(raw?.path ?? path, position).catch(() => null)) ?? null

export const drawnStill = (shotId: string, { deps, ctl }: Pick<ClipWork, 'deps' | 'ctl'>) =>
  loadReferenceImage(deps.fs, ctl.state().references.stills[shotId]?.path)

/** Who is in the clip: the sheet of its first person or thing, else the shot's own picture. */
async function identityOf(
  { entityIds }: PlannedShot,
  still: Picture | null,
  start: Picture | null,
  { deps, ctl, engine }: ClipWork,
) {
  if (!engine.referenceImages) return { identity: null, identityFrom: null }
  const { references, storyboard } = ctl.state()
  const subject = entityIds.find((id) =>
    storyboard!.entities.some((entity) => entity.id === id && entity.kind !== 'environment'),
  )
  const sheet = await loadReferenceImage(deps.fs, references.packs[subject ?? '']?.master?.path)
  if (sheet) return { identity: sheet, identityFrom: `sheet:${subject}` }
  return still && still !== start
    ? { identity: still, identityFrom: 'keyframe' }
    : { identity: null, identityFrom: null }
}

/** Where the film leaves the clip before, and this one goes on. */
function joinOf({ continuity }: PlannedShot, previous: ShotAsset, { ctl, planned }: ClipWork): FramePosition {
  const run = ctl.state()
  const before = planned.find(({ id }) => id === continuity.chainFromShotId)
  const scene = run.storyboard!.scenes.find(({ id }) => id === before?.sceneId)
  if (!before || !scene) return 'last'
  const clip = previous.durationS || before.quantisedSeconds
  const shown = shownSeconds(before, scene, {
    clip,
    wanted: before.wantedSeconds,
    measured: lineSeconds(run),
    language: run.brief.language,
  })
  return clip - shown > HARDLY_S ? shown : 'last'
}

/** The clip that went on from the one in whose place this one comes. */
export function clipBehind({ id }: PlannedShot, { ctl, planned }: ClipWork): ShotAsset | null {
  const next = planned.find(({ continuity }) => continuity.chainFromShotId === id)
  const clip = ctl.state().assets.shots[next?.id ?? '']
  return clip?.start === 'chain' ? clip : null
}

export async function picturesFor(
  shot: PlannedShot,
  previous: ShotAsset | null,
  chain: ChainIdentity | null,
  work: ClipWork,
) {
  const { engine, deps, ctl, warn } = work
  const still = await drawnStill(shot.id, work)
  const isFixed = still && (previous?.voiced || (shot.wantsDialogue && engine.audioDriven))
  let start: Picture | null = null
  let startKind: 'chain' | 'keyframe' | null = null
  if (shot.continuity.chainFromShotId && previous && keepsFirstFrame(engine) && !isFixed) {
    start = await frameOfShot(previous, joinOf(shot, previous, work), work)
    if (start) startKind = 'chain'
    else if (!still) warn(shot.id, 'Kein Anschlussbild — harter Schnitt.')
  }
  if (!start && still) {
    start = still
    startKind = 'keyframe'
  }
  // Whoever only comes into the picture looks like nobody in it.
  const isSame = newcomers(readShot(shot, ctl.state().storyboard!)).length === 0
  const who =
    chain && startKind === 'chain' && isSame
      ? { identity: chain.picture, identityFrom: `take:${chain.shotId}` }
      : await identityOf(shot, still, start, work)
  if (!acceptsStartFrame(engine)) return { start: null, startKind: null, ...who, end: null }
  const closing = ctl.state().references.stills[shot.id]?.closing?.path
  const behind = clipBehind(shot, work)
  const ending = () => (behind ? frameOfShot(behind, 'first', work) : loadReferenceImage(deps.fs, closing))
  const end = start && engine.lastFrame ? await ending() : null
  return { start, startKind, ...who, end }
}
export type ShotPictures = Awaited<ReturnType<typeof picturesFor>>
