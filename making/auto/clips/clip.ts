/*
 * Makes one clip from its pictures, an optional recording and the best of several takes, and
 * stores what came of it. The asset is kept first; then its last picture is entered into the world
 * for later shots, and the clip is handed to smoothing. The world is changed through the step
 * control, from its current state rather than from a copy held here.
 */
import { emptyWorldState, type PlannedShot, recordShotInWorld } from '@/making/script'
import { saveReferenceImage } from '../manifest'
import type { ShotAsset } from '../records'
import { releaseEngines } from '../room'
import { bestTake } from './best'
import { type ChainIdentity, clipBehind, frameOfShot, picturesFor } from './pictures'
import { voiceFor } from './recording'
import { tellWaiting } from './take'
import type { ClipWork } from './work'

const SEAM =
  'Der nächste Clip geht vom letzten Bild des alten aus. Zwischen ihm und dem neuen ist jetzt ein Schnitt zu sehen.'

/** Later shots are drawn after the last picture of this one. */
async function remember(shot: PlannedShot, asset: ShotAsset, work: ClipWork): Promise<void> {
  const { deps, ctl } = work
  const picture = await frameOfShot(asset, 'last', work)
  const frame =
    picture &&
    (await saveReferenceImage(deps.fs, deps.projectPath, ctl.state().runId, `world__${shot.id}`, picture))
  // Changed on a clone, so that the stored world stays untouched whatever the recording alters in
  // place. A shot whose frame is missing is recorded all the same.
  await ctl.keep(({ world, storyboard }) => ({
    world: recordShotInWorld(structuredClone(world ?? emptyWorldState()), {
      shot,
      storyboard: storyboard!,
      frame,
    }),
  }))
}

export async function makeClip(
  shot: PlannedShot,
  previous: ShotAsset | null,
  chain: ChainIdentity | null,
  work: ClipWork,
): Promise<ShotAsset> {
  const { deps, ctl, engine, tell, smoothing } = work
  ctl.throwIfStopped()
  // Within a chain, too, a shot may begin with a picture of its own.
  if (work.lateStills.isDue(shot)) await work.lateStills.draw(shot)
  // After the late still, which may be the very picture this shot begins with.
  const pictures = await picturesFor(shot, previous, chain, work)
  const voice = pictures.start ? await voiceFor(shot, work) : null
  // A shot that speaks from a recording is not held to a closing picture. Clearing it here also
  // keeps the missing hold from being put down to a jump below.
  if (voice) pictures.end = null
  if (engine.local)
    await releaseEngines(deps, ctl, {
      chatModel: true,
      keepComfy: true,
      onEvent: (event) => tellWaiting({ ...event, shotId: shot.id }, tell),
    })
  const { take, takes, jump } = await bestTake({ shot, pictures, voice }, work)
  const { compiled, made, file, motion, score, distilled, heldToEnd } = take
  // Only matters if a clip already follows: that one began with the end of the old clip, which
  // this take does not meet.
  if (!heldToEnd && clipBehind(shot, work)) tell({ phase: 'warning', message: SEAM })
  const { duration, ...stored } = file
  // A duration of 0 falls through to the seconds of the order and then to the planned ones. The
  // end reason is a warp if a closing picture was there but the kept take let go of it, otherwise
  // the one noted in planning.
  const asset: ShotAsset = {
    ...stored,
    kind: 'video',
    durationS: duration || made.seconds || shot.quantisedSeconds,
    engineId: engine.id,
    prompt: compiled.prompt,
    negative: compiled.negative,
    seed: made.seed,
    distilled,
    motion: motion && { meanDiff: motion.meanDiff, firstToLast: motion.firstToLast, score: score! },
    retaken: takes > 1,
    takes,
    ...(jump && { warp: { ...jump, retaken: takes > 1 } }),
    start: pictures.startKind,
    identity: pictures.identityFrom,
    end: heldToEnd ? 'closing' : null,
    ...(!heldToEnd && { endReason: pictures.end ? 'warp' : ctl.state().endReasons?.[shot.id] }),
    ...(voice && { voiced: true, voicedLineId: voice.lineId, voicedWhole: voice.isWhole }),
  }
  await work.keepAsset(shot.id, asset)
  await remember(shot, asset, work)
  smoothing.add(shot.id, asset)
  return asset
}
