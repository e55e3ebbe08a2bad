import { messageOf } from '@/common/basics'
import { fnv1aHash32 } from '@/common/graphics'
import type { StepControl } from '@/making/runs'
import type { PlannedShot } from '@/making/script'
import type { AutoDeps, AutoStep } from '../deps'
import { RunFault } from '../events'
import { factsOf, missingShots, plannedShots } from '../facts'
import type { AutoVideoManifest, ShotAsset } from '../records'
import { releaseEngines } from '../room'
import { alternativeTo, checkEngine, faultOf } from '../setup/engines'

/** Failures after which nothing is expected any more, while no clip was made. */
const HOPELESS = 3

async function makeClip(
  shot: PlannedShot,
  run: AutoVideoManifest,
  { clients, persist, tell, localVideoOptions }: AutoDeps,
  { signal }: StepControl,
): Promise<ShotAsset> {
  const { engine, ratio } = factsOf(run)
  const client = clients[engine.provider]
  if (!client) throw new Error(`Kein Client für ${engine.provider} konfiguriert.`)
  const { look, grade, negative } = run.storyboard!.styleBible
  const prompt = [shot.subjectAction || shot.action, shot.camera, look, grade].filter(Boolean).join('. ')
  const seed = fnv1aHash32(`${run.runId} ${shot.id}`)
  const made = await client.generate(
    prompt,
    {
      model: engine.id,
      duration: shot.quantisedSeconds,
      aspectRatio: ratio.id,
      negativePrompt: negative,
      seed,
      keepLoaded: true,
      distilled: localVideoOptions.distilled,
      motion: run.brief.motionQuality,
      styleLora: run.brief.styleLora && localVideoOptions.styleLora,
      ...(localVideoOptions.upscale && { upscaleTo: { width: ratio.width, height: ratio.height } }),
      signal,
    },
    (percent) => tell({ phase: 'video', status: 'progress', shotId: shot.id, percent }),
  )
  const address = made.url ?? made.outputUrl
  if (!address) throw new Error(`${engine.name} lieferte keine Video-URL.`)
  const { duration, ...file } = await persist(address, 'video')
  if (address.startsWith('blob:')) URL.revokeObjectURL(address)
  const durationS = duration || shot.quantisedSeconds
  return { ...file, kind: 'video', durationS, engineId: engine.id, prompt, negative, seed }
}

/** Makes the clips of the film, one after the other. */
export const clips: AutoStep = {
  id: 'clips',
  label: () => 'Clips werden erzeugt',
  cost(run) {
    const { engine } = factsOf(run)
    const seconds = missingShots(run).reduce((sum, { quantisedSeconds }) => sum + quantisedSeconds, 0)
    const usd = seconds * engine.costPerSecondUsd
    return usd > 0 ? [{ what: 'Clips', provider: engine.name, usd }] : []
  },
  async run(run, deps, ctl) {
    const shots = missingShots(run)
    const total = plannedShots(run).length
    if (shots.length === 0) return {}
    const { engine } = factsOf(run)
    checkEngine(engine, run, deps)
    const { tell } = deps
    const done = () => Object.keys(ctl.state().assets.shots).length
    tell({ phase: 'video', status: 'running', done: done(), total })
    await releaseEngines(deps, ctl, { chatModel: engine.local, needsRoom: engine.local })
    await deps.gpuBusy?.(true).catch(() => {})
    let failed = 0
    try {
      for (const shot of shots) {
        ctl.throwIfStopped()
        try {
          const asset = await makeClip(shot, run, deps, ctl)
          await ctl.keep(({ assets }) => ({
            assets: { ...assets, shots: { ...assets.shots, [shot.id]: asset } },
          }))
        } catch (error) {
          ctl.throwIfStopped()
          const message = messageOf(error)
          failed++
          tell({ phase: 'video', status: 'warning', shotId: shot.id, message })
          await ctl.keep(({ failures }) => ({
            failures: [...failures, { shotId: shot.id, engineId: engine.id, error: message }],
          }))
          if (done() === 0 && failed >= HOPELESS)
            throw new RunFault(
              `${engine.name} konnte keinen einzigen Clip erzeugen — nach ${failed} Versuchen abgebrochen. Der Fehler war: ${message}`,
              faultOf(engine, 'failed', alternativeTo(engine, run, deps)),
            )
        }
        tell({ phase: 'video', status: 'running', done: done(), total })
      }
    } finally {
      await deps.gpuBusy?.(false).catch(() => {})
    }
    tell({ phase: 'video', status: 'done', done: done(), total, failed })
    return {}
  },
}
