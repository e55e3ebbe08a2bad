import { clamp, clamp01, rounded, sum } from '@/common/basics'
import { durationRange, nearestDuration, snapDurationUp } from '@/common/generation'
import type { ClipEngine, Scene, Shot, Storyboard } from '../records'
import { cameraMinSeconds, STILL_CAMERA } from '../words/camera'
import { balanced } from './balance'
import { shotTimes } from './moves'
import { isMeasured, lineSpeechSeconds, pauseSeconds, type StoryboardTiming } from './speech'

export interface PlannedShot extends Shot {
  requestedSeconds: number
  /** How much of the clip the film shows, however long its engine makes the shortest one. */
  wantedSeconds: number
  /** A length that the engine can make. */
  quantisedSeconds: number
  engineId: string
}

interface PlanOptions extends StoryboardTiming {
  engine: ClipEngine
  targetSeconds?: number
}

export const shotsOfLine = ({ shots }: Scene, lineId: string): number =>
  shots.filter((shot) => shot.lineId === lineId).length

/** Lengths for pictures without words: by their weight, in the time of their scene. */
function weightedLengths({ shots }: Scene, seconds: number, min: number, max: number): number[] {
  const weights = shots.map(({ weight }) => weight || 3)
  const items = weights.map((weight) => ({ seconds: (seconds * weight) / sum(weights), min, max }))
  return balanced(items, seconds, shots.length + 2)
}

/** Rounds to what the engine can make and hands what that leaves over to the next shot. */
function quantised(wishes: readonly number[], engine: ClipEngine): number[] {
  let owed = 0
  return wishes.map((wish) => {
    const seconds = nearestDuration(engine, wish + owed)
    owed += wish - seconds
    return seconds
  })
}

/** What engines make beyond that is shown as far as the film has room for it. */
function withRoom(planned: readonly PlannedShot[], targetSeconds: number): PlannedShot[] {
  const needed = sum(planned.map(({ wantedSeconds }) => wantedSeconds))
  const more = sumPlannedSeconds(planned) - needed
  const share = more > 0 ? clamp01((targetSeconds - needed) / more) : 0
  return planned.map((shot) => {
    const { wantedSeconds: wanted, quantisedSeconds: made } = shot
    return { ...shot, wantedSeconds: rounded(Math.min(made, wanted + share * (made - wanted)), 3) }
  })
}

/** Behind the last words of a scene; a shorter film is better than one in which people stand and wait. */
const SILENCE_S = 3

/** How long each clip is asked to be, from the words that it illustrates. */
export function planShotDurations(
  storyboard: Storyboard,
  { engine, language, targetSeconds = 0, measuredLineSeconds: measured }: PlanOptions,
): PlannedShot[] {
  const { min, max } = durationRange(engine)
  const lineTime = (line: Scene['narration'][number]) =>
    lineSpeechSeconds(line, { language, measured }) + pauseSeconds(line)
  const times = storyboard.scenes.map(
    ({ narration, shots }) => sum(narration.map(lineTime)) || min * shots.length,
  )
  const stretch = isMeasured(measured) ? 1 : Math.max(1, targetSeconds / (sum(times) || 1))

  const needs = shotTimes(storyboard, engine, targetSeconds, ({ lineId }, scene) => {
    const line = scene.narration.find(({ id }) => id === lineId)
    return line ? lineTime(line) / shotsOfLine(scene, line.id) : 0
  })

  const planned = storyboard.scenes.flatMap((scene, index): PlannedShot[] => {
    const { shots, narration } = scene
    const sceneTime = times[index]! * stretch
    const lines = shots.map(({ lineId }) => narration.find(({ id }) => id === lineId))
    const needed = shots.map(({ id }) => needs.get(id)!.needed)
    let wishes: number[]
    let lengths: number[]
    if (lines.some(Boolean)) {
      const asked = needed.map((seconds, at) => (lines[at] ? clamp(seconds, min, max) : null))
      const left = sceneTime - sum(asked.map((seconds) => seconds ?? 0))
      const wordless = asked.filter((seconds) => seconds === null).length
      wishes = asked.map((seconds) => seconds ?? clamp(left / wordless, min, max))
      if (wordless === 0 && left > 0) wishes.push(Math.min(max, wishes.pop()! + Math.min(left, SILENCE_S)))
      lengths = wishes.map((seconds) => snapDurationUp(engine, seconds))
    } else {
      wishes = weightedLengths(scene, sceneTime, min, max)
      lengths = quantised(wishes, engine)
    }
    return shots.map((shot, at) => {
      const made = Math.max(lengths[at]!, snapDurationUp(engine, needed[at]!))
      return {
        ...shot,
        ...(needs.get(shot.id)!.holds && !shot.lasts && { camera: STILL_CAMERA }),
        sceneId: scene.id,
        requestedSeconds: rounded(wishes[at] ?? min, 3),
        wantedSeconds: lines[at] ? needed[at]! : made,
        quantisedSeconds: made,
        engineId: engine.id,
      }
    })
  })
  return withRoom(planned, targetSeconds).map((shot) => ({ ...shot, ...shot.lasts }))
}

export const sumPlannedSeconds = (shots: readonly Pick<PlannedShot, 'quantisedSeconds'>[]): number =>
  rounded(sum(shots.map(({ quantisedSeconds }) => quantisedSeconds)), 3)

export function timeBudgetOf(
  planned: readonly PlannedShot[],
  storyboard: Storyboard,
  {
    language,
    measuredLineSeconds: measured,
    targetSeconds = 0,
  }: StoryboardTiming & { targetSeconds?: number } = {},
) {
  let [speech, beats, camera] = [0, 0, 0]
  const countOf = (lineId: string) => planned.filter((shot) => shot.lineId === lineId).length
  const lines = new Map(
    storyboard.scenes.flatMap(({ narration }) => narration.map((line) => [line.id, line])),
  )
  for (const shot of planned) {
    const line = lines.get(shot.lineId ?? '')
    const share = line
      ? (lineSpeechSeconds(line, { language, measured }) + pauseSeconds(line)) / countOf(line.id)
      : 0
    if (line?.kind === 'beat') beats += share
    else speech += share
    const length = Math.min(cameraMinSeconds(shot.camera), shot.quantisedSeconds)
    if (length > share) camera += length - share
  }
  const total = sumPlannedSeconds(planned)
  return {
    targetS: rounded(targetSeconds, 1),
    plannedS: rounded(total, 1),
    shots: planned.length,
    speechS: rounded(speech, 1),
    beatsS: rounded(beats, 1),
    cameraS: rounded(camera, 1),
    otherS: rounded(total - speech - beats - camera, 1),
  }
}
