import { messageOf } from '@/common/basics'
import { toLocalMediaUrl } from '@/common/media'
import type { StepControl } from '@/making/runs'
import { withAsset } from '../clips/work'
import type { AutoDeps } from '../deps'
import type { AutoVideoManifest } from '../records'

/** What can't be had here is said once, and not with every film. */
let hasToldWhyNot = false

/** Lets the mouths of clips follow the recordings that they were made with. */
export async function syncLips(
  { lips, persist, tell, onlyShot }: AutoDeps,
  ctl: StepControl<AutoVideoManifest>,
): Promise<void> {
  const note = (message: string, isFault = false) =>
    tell({ phase: isFault ? 'warning' : 'reference', message })
  const { shots, lines } = ctl.state().assets
  const clips = Object.entries(shots).flatMap(([id, clip]) => {
    const { kind, voiced, voicedWhole, voicedLineId, lipsynced } = clip
    const recording = lines[voicedLineId ?? '']?.path
    return kind === 'video' && voiced && voicedWhole && recording && !lipsynced && (onlyShot ?? id) === id
      ? [{ id, clip, recording }]
      : []
  })
  if (clips.length === 0) return
  const tellWhyNot = (reason: string) => {
    if (!hasToldWhyNot) note(`Lippen-Synchronisation nicht verfügbar: ${reason}`, true)
    hasToldWhyNot = true
    return ctl.keep({ lipsync: { available: false, clips: clips.length, error: reason } })
  }
  if (!lips) return tellWhyNot('es gibt sie nur in der App')
  const { ready, installable, reason } = await lips.probe()
  if (!ready && !installable) return tellWhyNot(reason)
  if (!ready)
    try {
      note('Lippen-Synchronisation (MuseTalk) wird eingerichtet — einmalig, etwa 3,6 GB…')
      await lips.install((progress) => tell({ phase: 'lips', status: 'installing', ...progress }))
    } catch (error) {
      ctl.throwIfStopped()
      return tellWhyNot(messageOf(error))
    }
  const beganAt = Date.now()
  const failed: string[] = []
  const total = clips.length
  try {
    for (const [done, { id, clip, recording }] of clips.entries()) {
      ctl.throwIfStopped()
      tell({ phase: 'lips', status: 'running', done, total })
      try {
        const { path, framesWithFace, seconds } = await lips.sync(clip.path, recording)
        const { duration: _, ...file } = await persist(toLocalMediaUrl(path)!, 'video')
        const lipsynced = { from: clip.path, framesWithFace, seconds }
        await ctl.keep(withAsset(id, { ...clip, ...file, lipsynced }))
      } catch (error) {
        ctl.throwIfStopped()
        failed.push(`${id}: ${messageOf(error)}`)
      }
    }
  } finally {
    await lips.unload()
  }
  const synced = total - failed.length
  tell({ phase: 'lips', status: 'done', done: synced, total })
  const rest = failed.length > 0 ? ` Ohne: ${failed.join('; ')}` : ''
  note(`${synced} von ${clips.length} Sprech-Clips lippensynchron.${rest}`, failed.length > 0)
  const lipsyncS = Math.round((Date.now() - beganAt) / 1000)
  await ctl.keep(({ timings }) => ({
    lipsync: { available: true, clips: clips.length, synced, failed },
    timings: { ...timings, lipsyncS },
  }))
}
