/*
 * Splits a shot whose spoken line outlasts the engine's longest clip into several chained shots.
 * The seconds of the line decide the number of parts, the later parts become copies with ids of
 * their own, and the scenes then get a new order and new joins. Where nothing is split, the same
 * storyboard object comes back.
 */
import { rounded } from '@/common/basics'
import { durationRange } from '@/common/generation'
import type { ClipEngine, NarrationLine, Shot, Storyboard } from '../records'
import { assignShotJoins } from '../storyboard'
import { TINY } from './balance'
import { isMeasured, lineSpeechSeconds, type SpeechOptions, type StoryboardTiming } from './speech'

/** How far a line may run past its clip. */
const SLACK = 0.5
/** An estimate can be off; it splits later than a measurement. */
const SLACK_OF_ESTIMATE = 0.2

export function partsForLine(
  line: NarrationLine,
  { engine, language, measured }: SpeechOptions & { engine?: ClipEngine | null },
): number {
  const longest = engine ? durationRange(engine).max : 0
  // Without an engine, or with no positive longest clip, nothing is split, and the division below
  // never meets a zero.
  if (!(longest > 0)) return 1
  const slack = SLACK + (isMeasured(measured) ? 0 : SLACK_OF_ESTIMATE * longest)
  const seconds = lineSpeechSeconds(line, { language, measured })
  // With clips of 10 s, a measured line of 12 s gives (12 - 0.5) / 10 = 1.15, so 2 parts; an
  // estimated one gives (12 - 2.5) / 10 = 0.95, so 1. TINY keeps a length right on the limit from
  // rounding up.
  return Math.max(1, Math.ceil((seconds - slack - TINY) / longest))
}

const GOES_ON = ' — the movement continues, further along than before'
const ENDS =
  ' — the movement reaches its end: by the last frame the action is complete and its result is visible'

function partsOf(shot: Shot, count: number): Shot[] {
  const action = (shot.subjectAction || shot.action).replace(/[.\s]+$/, '')
  const idOf = (part: number) => (part === 1 ? shot.id : `${shot.id}_p${part}`)
  return Array.from({ length: count }, (_, index) => {
    const part = index + 1
    // The first part stays as it is, id and wording included; part 2 chains from that id, part 3
    // from the one ending in _p2.
    if (part === 1) return shot
    return {
      ...shot,
      id: idOf(part),
      partOf: shot.id,
      subjectAction: action + (part === count ? ENDS : GOES_ON),
      ...(shot.state && { state: { ...shot.state, isLater: undefined } }),
      continuity: { ...shot.continuity, chainFromShotId: idOf(part - 1) },
    }
  })
}

interface Splitting extends StoryboardTiming {
  engine?: ClipEngine | null
  /** Shots whose clips are there: they have the length of their line already. */
  made?: Readonly<Record<string, unknown>>
}

/** Gives a line that is longer than a clip as many clips as it needs, each going on where the last one ends. */
export function splitLongLineShots(
  storyboard: Storyboard,
  { engine, language, measuredLineSeconds: measured, made = {} }: Splitting,
) {
  const splits: { shotId: string; parts: number; seconds: number }[] = []
  const scenes = storyboard.scenes.map((scene) => {
    const shots = scene.shots.flatMap((shot) => {
      const line = scene.narration.find(({ id }) => id === shot.lineId)
      const isOnly = scene.shots.filter(({ lineId }) => lineId === shot.lineId).length === 1
      // Later parts, shots that share their line within the scene, and shots with a clip stay
      // whole, so a second run doesn't split the parts again.
      const isWhole = shot.partOf || !isOnly || shot.id in made
      const parts = line && !isWhole ? partsForLine(line, { engine, language, measured }) : 1
      if (!line || parts === 1) return shot
      splits.push({
        shotId: shot.id,
        parts,
        seconds: rounded(lineSpeechSeconds(line, { language, measured }), 2),
      })
      return partsOf(shot, parts)
    })
    // Added parts push the shots behind them back, so the order is counted anew.
    return { ...scene, shots: shots.map((shot, order) => ({ ...shot, order })) }
  })
  if (splits.length === 0) return { storyboard, splits }
  return {
    storyboard: assignShotJoins({ ...storyboard, scenes }, { cuts: storyboard.brief.cuts !== false }),
    splits,
  }
}
