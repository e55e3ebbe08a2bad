import { messageOf } from '@/common/basics'
import type { StepControl } from '@/making/runs'
import type { AutoDeps } from '../deps'
import { eachClip } from '../eachClip'
import { factsOf, withAsset } from '../facts'
import { loadReferenceImage } from '../manifest'
import type { AutoVideoManifest } from '../records'
import { releaseEngines } from '../room'

const isLtx = (engineId: string | null) => /^ltx/.test(engineId ?? '')

/** Brings clips of engines that draw small to the size of the film. */
export async function enlargeClips(deps: AutoDeps, ctl: StepControl<AutoVideoManifest>): Promise<void> {
  const { localVideoOptions, upscaleFile, upscaleVideo, persist, fs, tell, onlyShot } = deps
  const run = ctl.state()
  const { engine, ratio } = factsOf(run)
  if (!isLtx(engine.id) || !localVideoOptions.upscale || !(upscaleFile || upscaleVideo)) return
  const clips = Object.entries(run.assets.shots).filter(
    ([id, { kind, upscaled, engineId }]) =>
      kind === 'video' && !upscaled && isLtx(engineId ?? engine.id) && (onlyShot ?? id) === id,
  )
  if (clips.length === 0) return
  const beganAt = Date.now()
  const size = { width: ratio.width, height: ratio.height }
  await releaseEngines(deps, ctl)
  let streamed = 0
  await eachClip(
    clips,
    { about: { phase: 'enlarge' }, tell, ctl },
    async ([id, clip]) => {
      const options = { ...size, signal: ctl.signal }
      const quick = await upscaleFile?.({ path: clip.path, ...options }).catch(() => null)
      ctl.throwIfStopped()
      const video = quick ? null : await loadReferenceImage(fs, clip.path)
      const large =
        quick ??
        (video && (await upscaleVideo?.({ base64: video.base64, mimeType: video.mimeType }, options)))
      if (!large) throw new Error('der Clip ist nicht lesbar')
      const { duration: _, ...file } = await persist(large.url, 'video').finally(() => {
        if (large.url.startsWith('blob:')) URL.revokeObjectURL(large.url)
      })
      await ctl.keep(withAsset('shots', id, { ...clip, ...file, upscaled: { from: clip.path } }))
      if (quick) streamed++
    },
    ([id], error) => `Clip ${id} bleibt in Rendergröße: ${messageOf(error)}`,
  )
  const upscaleS = Math.round((Date.now() - beganAt) / 1000)
  await ctl.keep(({ timings }) => ({ timings: { ...timings, upscaleS, upscaleStreamed: streamed } }))
  await releaseEngines(deps, ctl)
}
