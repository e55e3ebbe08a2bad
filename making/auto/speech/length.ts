/*
 * Measures how long the script takes to speak, from recorded line lengths where they exist, and
 * has it revised when that misses the ordered seconds by more than the tolerance. Revised scenes
 * pass the continuity check and get their shot joins before recordings are matched to the new
 * lines. `isFitted` is stored on both ways out after a revision, so a later call returns at once.
 */
import { groupedBy } from '@/common/basics'
import type { QwenTransport } from '@/making/model'
import type { StepControl } from '@/making/runs'
import {
  assignShotJoins,
  reviseScript,
  SCRIPT_OVER_TOLERANCE,
  SCRIPT_UNDER_TOLERANCE,
  storyboardSpeechSeconds,
} from '@/making/script'
import { superviseContinuity } from '../bodies/supervise'
import type { AutoDeps } from '../deps'
import { factsOf, lineSeconds } from '../facts'
import type { AutoVideoManifest } from '../records'
import { releaseEngines } from '../room'
import { askJsonWith } from '../transport'
import { linesToSpeak, speakerOf } from './lines'

/**
 * Rewrites a script whose recorded words miss the ordered length, once; true when some are new and have to be spoken.
 */
export async function fitLength(
  transport: QwenTransport,
  deps: AutoDeps,
  ctl: StepControl<AutoVideoManifest>,
): Promise<boolean> {
  const run = ctl.state()
  const { storyboard, brief, assets, isFitted } = run
  const { targetSeconds, language } = brief
  if (!storyboard || isFitted || !targetSeconds) return false
  const measuredLineSeconds = lineSeconds(run)
  const spoken = storyboardSpeechSeconds(storyboard, { language, measuredLineSeconds })
  const delta = targetSeconds - spoken
  // A positive `delta` means too little speech, a negative one too much, and each side has its own
  // tolerance. With 60 seconds ordered and 50 spoken, `delta` is 10 and the first test decides.
  if (delta <= targetSeconds * SCRIPT_UNDER_TOLERANCE && -delta <= targetSeconds * SCRIPT_OVER_TOLERANCE)
    return false
  const { engine, seamless } = factsOf(run)
  deps.tell({ phase: 'script', status: 'running', done: 0, total: 1, stage: 'revise' })
  await releaseEngines(deps, ctl)
  const { scenes, warnings, storyContext } = await reviseScript({
    storyboard,
    brief,
    transport,
    engine,
    measuredLineSeconds,
    deltaSeconds: delta,
    storyContext: run.storyContext,
    throwIfCancelled: ctl.throwIfStopped,
  })
  for (const message of warnings) deps.tell({ phase: 'warning', message })
  deps.tell({ phase: 'script', status: 'done', done: 1, total: 1, title: storyboard.title })
  if (!scenes) {
    // Kept even without new scenes, or the next call would ask for the same revision again.
    await ctl.keep({ isFitted: true })
    return false
  }
  // The new pictures have to follow from each other as the old ones did.
  const { storyboard: followed } = await superviseContinuity(
    { ...storyboard, scenes },
    { askJson: askJsonWith(transport), throwIfStopped: ctl.throwIfStopped },
  )
  const revised = assignShotJoins(followed, { cuts: !seamless })
  // The zero character keeps the parts apart: without it, speaker `a` with `bc` and speaker `ab`
  // with `c` would share a key.
  const keyOf = (text: string, speaker: string) => `${speaker}\0${text}`
  const recordings = groupedBy(Object.values(assets.lines), ({ text, speaker }) => keyOf(text, speaker))
  const lines = Object.fromEntries(
    linesToSpeak({ ...run, storyboard: revised }).flatMap((line) => {
      // `shift` hands out each recording once. If two lines say the same words and one recording
      // exists, the second line stays without and has to be spoken.
      const asset = recordings.get(keyOf(line.text, speakerOf(line)))?.shift()
      return asset ? [[line.id, asset]] : []
    }),
  )
  await ctl.keep({ storyboard: revised, storyContext, isFitted: true, assets: { ...assets, lines } })
  return true
}
