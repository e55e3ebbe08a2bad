import { untilAborted } from '@/common/async'
import type { EditorAction } from '@/common/editing'
import { estimateRun } from '@/common/generation'
import type { EditorState } from '@/common/project'
import { DECLINED } from '@/making/chat/messages'
import { acquireRunLane } from '@/making/generation'
import { type RunControl, type RunIo, runSteps } from '@/making/runs'
import { allLines } from '@/making/script'
import { registerFile } from '@/making/world/media'
import { initKeyStatus } from '@/making/world/proxy'
import { createTellers } from '../chat/phases'
import { createStepCards } from '../chat/steps'
import { withOwnWords } from '../clips/spokenPart'
import { withoutOrder } from '../clips/work'
import { soundAndWords } from '../commit/late'
import type { AutoDeps } from '../deps'
import { factsOf, missingShots, plannedShots, unmadeShots } from '../facts'
import { createDefaultFs, loadManifest, saveManifest } from '../manifest'
import type { AutoVideoManifest, ShotAsset, SoundAsset } from '../records'
import { createAutoDeps } from '../services'
import { CLIP_STEPS } from '../steps'
import { withCosts } from '../steps/plan'
import { askJsonWith, runTransport } from '../transport'
import { enterFilm } from './film'
import { createReceiver } from './receiver'
import { withWish, withWords } from './revise'
import { startLocalServer } from './server'
import { wishOf } from './wish'

const NOT_MADE = 'Der Clip wurde nicht neu gemacht.'
const GONE = 'Der Clip wurde inzwischen gelöscht. Es wird nichts gemacht und nichts bezahlt.'
const RECORDED =
  'Was hier gesagt wird, ist eine eigene Aufnahme auf der Spur „Sprecher“ und nicht Teil des Clips. Ein anderer Satz entsteht mit „Text-zu-Sprache“ und kommt an ihre Stelle.'

/**
 * Clips that were being made again when the application ended, as the film has them; for those that it lacks it has
 * pictures.
 */
const leftInFilm = (run: AutoVideoManifest): Record<string, ShotAsset> =>
  Object.fromEntries(
    missingShots(run).map(({ id, quantisedSeconds: durationS }) => {
      const file = { mediaId: run.standIns?.[id] ?? id, url: '', path: '' }
      const picture = { ...file, kind: 'image' as const, durationS, engineId: null, substituted: true }
      return [id, run.shotHistory?.[id]?.at(-1) ?? picture]
    }),
  )

/** The picture that stands in the film for a clip that could not be made. */
function pictureFor(run: AutoVideoManifest, shotId: string): string | undefined {
  const was = run.assets.shots[shotId] ?? leftInFilm(run)[shotId]
  return run.standIns?.[shotId] ?? (was?.substituted ? was.mediaId : undefined)
}

/** The clip goes into the shot's history, with what was wrong with it. */
function withoutClip(run: AutoVideoManifest, shotId: string, note: string): AutoVideoManifest {
  const { [shotId]: clip, ...shots } = { ...leftInFilm(run), ...run.assets.shots }
  const earlier = run.shotHistory?.[shotId] ?? []
  const old = clip?.mediaId === earlier.at(-1)?.mediaId ? undefined : clip
  const said = run.reworkSaid?.[shotId] ?? []
  // The application ended while the clip was being made: a service may have it ready, and paid for.
  const isAgain = !old && said.at(-1) === note
  const keepsOrder = isAgain || run.clipOrders?.[shotId]?.note === note
  const { [shotId]: noise, ...sfx } = run.assets.sfx
  return {
    ...run,
    // The noises were made to its pictures.
    assets: { ...run.assets, shots, sfx: noise?.source === 'foley' ? sfx : run.assets.sfx },
    clipOrders: keepsOrder ? run.clipOrders : withoutOrder(run, shotId),
    shotHistory: { ...run.shotHistory, ...(old && { [shotId]: [...earlier, { ...old, note }] }) },
    reworkSaid: { ...run.reworkSaid, [shotId]: isAgain ? said : [...said, note] },
  }
}

/** A clip can't show what its first picture shows otherwise: that is drawn anew, right before the clip. */
function withoutStill(run: AutoVideoManifest, shotId: string, { drawPicture }: AutoDeps): AutoVideoManifest {
  const { references, waitingStills = [] } = run
  const { [shotId]: still, ...stills } = references.stills
  const isLaterPart = plannedShots(run).some(({ id, partOf }) => id === shotId && partOf)
  // With the last picture of the clip before.
  const goesOn = run.shotHistory?.[shotId]?.at(-1)?.start === 'chain'
  if (!still?.path || !drawPicture || !factsOf(run).startFramesPerShot || isLaterPart || goesOn) return run
  return {
    ...run,
    references: { ...references, stills },
    waitingStills: [...new Set([...waitingStills, shotId])],
  }
}

/** What is spoken in a clip, or recorded for it. */
function spokenIn(run: AutoVideoManifest, shotId: string) {
  const { storyboard, assets } = run
  if (!storyboard) return null
  const planned = plannedShots(run)
  const shot = planned.find(({ id }) => id === shotId)
  const own = shot && allLines(withOwnWords(storyboard, shot, planned)).find(({ id }) => id === shot.lineId)
  return own && own.kind !== 'beat'
    ? { lineId: own.id, text: own.text, isRecorded: assets.lines[own.id] !== undefined }
    : null
}

async function newNoise(projectPath: string, was?: SoundAsset, made?: SoundAsset): Promise<Remade['noise']> {
  if (!was || !made || made.mediaId === was.mediaId) return null
  const { id: mediaId, path, url } = await registerFile(projectPath, made.path, 'audio')
  return { was: was.mediaId, now: { ...made, mediaId, path, url } }
}

interface Rework {
  projectPath: string
  manifest: AutoVideoManifest
  shotId: string
  /** What is wrong and how it should be. */
  note: string
  /** Nobody has asked for it in so many words. */
  needsYes?: boolean
  /** It may be deleted while its price waits. */
  isThere?(): boolean
  io: RunIo
  ctl: RunControl
  createDeps?: typeof createAutoDeps
}

export interface Remade {
  clip: ShotAsset
  /** Its noises, and the medium in whose place they are. */
  noise: { was: string; now: SoundAsset } | null
  /** Other words that are spoken in it now. */
  says: string | null
  /** What else it needs where only a picture was. */
  more?(film: EditorState): EditorAction[]
}

/** Makes one clip of an automatic film again and brings it among the project's media; fails with the reason. */
export async function runRework(rework: Rework): Promise<Remade> {
  const { manifest, ctl } = rework
  const { ahead, ready, abandon } = enterFilm(manifest.runId)
  try {
    if (ahead > 0) ctl.setLabel('Wartet, bis andere Clips dieses Films fertig sind')
    await untilAborted(ready, ctl.signal)
    return await remake(rework)
  } finally {
    abandon()
  }
}

async function remake(rework: Rework): Promise<Remade> {
  const { projectPath, shotId, note, io, ctl, createDeps = createAutoDeps } = rework
  const fs = createDefaultFs()
  // The same request may have had another of its clips made again since.
  const manifest = (await loadManifest(fs, projectPath, rework.manifest.runId)) ?? rework.manifest
  const cards = createStepCards(io, () => manifest.storyboard)
  const tellers = createTellers()
  const notice = (content: string) =>
    io.pushMessage({ id: io.nextMsgId(), role: 'system', isNotice: true, content })
  const keep = (run: AutoVideoManifest, phase = manifest.phase) =>
    saveManifest(fs, projectPath, { ...run, phase, steps: manifest.steps })

  await startLocalServer(notice)
  await initKeyStatus()
  const { receiver } = createReceiver(projectPath, ctl)
  const deps = await createDeps({
    ...receiver,
    runId: manifest.runId,
    signal: ctl.signal,
    tell: (event) => tellers[event.phase](event, cards),
  })
  const begun = withoutClip(manifest, shotId, note)
  let last = begun
  /** The film as it was. What a service may still deliver is fetched when the same is asked for again. */
  const giveUp = () => {
    const order = last.clipOrders?.[shotId]
    return keep({
      ...manifest,
      ...(order && { clipOrders: { ...manifest.clipOrders, [shotId]: { ...order, note } } }),
    })
  }
  const transport = runTransport(deps, ctl)
  const askJson = askJsonWith(transport)
  const spoken = spokenIn(begun, shotId)
  const wish = await wishOf(begun.reworkSaid![shotId]!, spoken?.text, askJson)
  const says = spoken?.isRecorded ? null : wish.says
  if (wish.says && !says) {
    if (!wish.text) throw new Error(RECORDED)
    notice(RECORDED)
  }
  const revised = await withWish(begun, shotId, wish.text, transport)
  const script = revised?.storyboard ?? begun.storyboard!
  let isAgreed = !rework.needsYes
  const { state, declined } = await runSteps<AutoVideoManifest, AutoDeps>({
    steps: CLIP_STEPS,
    state: {
      ...(wish.looks || revised?.looks ? withoutStill(begun, shotId, deps) : begun),
      storyboard: says ? withWords({ ...begun, storyboard: script }, shotId, spoken!, says) : script,
      // The script says it now.
      reworkNotes: { ...begun.reworkNotes, [shotId]: revised ? '' : wish.text },
    },
    world: { ...deps, onlyShot: shotId, ...(says && { onlyWords: says }) },
    signal: ctl.signal,
    save(run) {
      last = run
      return keep(run)
    },
    mustAsk: () => !isAgreed,
    async approve(costs, run) {
      const clip = plannedShots(run).filter(({ id }) => id === shotId)
      const { outputSeconds, wallClockSeconds } = estimateRun(clip, {
        ...deps.localVideoOptions,
        parallelism: 1,
      })
      // Of one clip nobody has ordered another length.
      const length = { outputSeconds, wallClockSeconds, targetSeconds: 0 }
      const estimate = withCosts(run.estimate!, costs)
      isAgreed = await io.awaitApproval({ ...estimate, ...length, shotCount: 1, sceneCount: 1 })
      if (isAgreed && rework.isThere?.() === false) throw new Error(GONE)
      return isAgreed
    },
    enterLane: acquireRunLane,
    onQueue: (ahead) =>
      tellers.queue?.({ phase: 'queue', status: ahead > 0 ? 'waiting' : 'done', ahead }, cards),
    onStep: ({ label }) => ctl.setLabel(label),
  }).catch(async (error) => {
    // The clip that stands in the film would count as missing, and be made with the next one.
    await giveUp()
    throw error
  })
  if (declined) throw new Error(`${DECLINED} Der Clip bleibt, wie er ist.`)
  const made = state.assets.shots[shotId]
  // A still in its place is no better clip.
  if (!made || made.substituted) {
    await giveUp()
    throw new Error(state.failures.findLast((failure) => failure.shotId === shotId)?.error ?? NOT_MADE)
  }
  const { id: mediaId, path, url } = await registerFile(projectPath, made.path, 'video')
  const clip = { ...made, mediaId, path, url }
  const noise = await newNoise(projectPath, manifest.assets.sfx[shotId], state.assets.sfx[shotId])
  const { shots, sfx } = state.assets
  const { [shotId]: _, ...standIns } = state.standIns ?? {}
  const whole = {
    ...state,
    standIns,
    assets: {
      ...state.assets,
      shots: { ...shots, [shotId]: clip },
      sfx: noise ? { ...sfx, [shotId]: noise.now } : sfx,
    },
  }
  const picture = pictureFor(manifest, shotId)
  if (!picture) {
    await keep(whole)
    return { clip, noise, says }
  }
  const left = unmadeShots(whole, await deps.projectState())
  await keep(whole, left.length === 0 ? 'done' : manifest.phase)
  return { clip, noise, says, more: (film) => soundAndWords([[shotId, picture]], whole, film) }
}
