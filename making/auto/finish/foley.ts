import { messageOf } from '@/common/basics'
import type { StepControl } from '@/making/runs'
import type { PlannedShot } from '@/making/script'
import type { AutoDeps } from '../deps'
import { eachClip } from '../eachClip'
import { factsOf, plannedShots, withAsset } from '../facts'
import { loadReferenceImage } from '../manifest'
import { shotSeed } from '../prompts/compiled'
import { buildFoleyPrompt } from '../prompts/foley'
import type { AutoVideoManifest, ShotAsset, SoundAsset } from '../records'
import { releaseEngines } from '../room'

const TARGET_LUFS = -23
/** Quieter sounds were meant to be heard. */
const SILENT_LUFS = -45
const LOUDER = 'clearly audible sounds of the action, footsteps, cloth, breath, the room'

async function makeSound(
  shot: PlannedShot,
  clip: ShotAsset,
  { generateFoley, persist, normalizeAudio, fs, tell }: AutoDeps,
  ctl: StepControl<AutoVideoManifest>,
): Promise<SoundAsset> {
  const storyboard = ctl.state().storyboard!
  const video = await loadReferenceImage(fs, clip.raw?.path ?? clip.path)
  if (!video) throw new Error('Clip konnte nicht gelesen werden.')
  const { prompt, negative } = buildFoleyPrompt(shot, storyboard)
  const seconds = clip.durationS || shot.quantisedSeconds || 5

  async function take(extra = '', tag = '') {
    const { url } = await generateFoley!(video!, {
      prompt: extra ? `${extra}; ${prompt}` : prompt,
      negativePrompt: negative,
      seconds,
      seed: shotSeed(storyboard.id, shot.entityIds, `${shot.id}#foley${tag}`),
      keepLoaded: true,
      signal: ctl.signal,
      onProgress: (percent) => tell({ phase: 'sounds', status: 'progress', shotId: shot.id, percent }),
    })
    ctl.throwIfStopped()
    const kept = await persist(url, 'audio').finally(() => URL.revokeObjectURL(url))
    const level = await normalizeAudio?.(kept.path, { targetLufs: TARGET_LUFS }).catch(() => null)
    return { kept, lufs: level?.success ? level.inputLufs : null }
  }

  let best = await take()
  if (best.lufs !== null && best.lufs < SILENT_LUFS) {
    tell({
      phase: 'sounds',
      status: 'warning',
      shotId: shot.id,
      message: `Geräusche für ${shot.id} kamen fast stumm zurück (${Math.round(best.lufs)} LUFS) — noch ein Versuch.`,
    })
    const again = await take(LOUDER, '#again')
    if (again.lufs === null || again.lufs > best.lufs) best = again
  }
  const { duration, ...file } = best.kept
  return { ...file, durationS: duration || clip.durationS || null, text: prompt, source: 'foley' }
}

/** Gives silent clips the sounds of what they show. */
export async function addFoley(deps: AutoDeps, ctl: StepControl<AutoVideoManifest>): Promise<void> {
  const run = ctl.state()
  const { engine } = factsOf(run)
  if (!deps.generateFoley || engine.nativeAudio || engine.ownSound) return
  const { shots, sfx } = run.assets
  const silent = plannedShots(run).filter((shot) => {
    const clip = shots[shot.id]
    const isVoiced = clip?.voiced || (engine.audioDriven && shot.wantsDialogue)
    return clip?.kind === 'video' && !sfx[shot.id] && !isVoiced && (deps.onlyShot ?? shot.id) === shot.id
  })
  if (silent.length === 0) return
  await eachClip(
    silent,
    { about: { phase: 'sounds', foley: true, reused: 0 }, tell: deps.tell, ctl },
    async (shot) => ctl.keep(withAsset('sfx', shot.id, await makeSound(shot, shots[shot.id]!, deps, ctl))),
    ({ id }, error) => `Geräusche für Clip ${id} fehlgeschlagen: ${messageOf(error)}`,
  )
  await releaseEngines(deps, ctl)
}
