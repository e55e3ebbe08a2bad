import { clamp, rounded, sum } from '@/common/basics'
import type { Scene } from '../records'
import { balanced } from './balance'
import { lineSpeechSeconds, pauseSeconds } from './speech'

/** Off by more than this share, the words have to change. */
const REVISED_FROM = 0.15

export const SHORTEST_PAUSE = 0.2
const LONGEST_PAUSE = 0.45
const LONGEST_BREAK = 1.2

interface PauseFit {
  scenes: Scene[]
  totalSeconds: number
  speechSeconds: number
  pauseSeconds: number
  /** What is missing to the wanted length. */
  deltaSeconds: number
  needsRevision: boolean
  /** The new length by the old one. */
  scale: number
}

/** Gives the pauses of a script a natural length, short where the words alone are too long. */
export function fitPausesToTarget(
  scenes: readonly Scene[],
  targetSeconds: number,
  { language }: { language?: string } = {},
): PauseFit {
  const lines = scenes.flatMap(({ narration }) =>
    narration.map((line, index) => ({
      line,
      min: SHORTEST_PAUSE,
      max: index === narration.length - 1 ? LONGEST_BREAK : LONGEST_PAUSE,
    })),
  )
  const speech = sum(lines.map(({ line }) => lineSpeechSeconds(line, { language })))
  const before = sum(lines.map(({ line }) => pauseSeconds(line)))

  const isTooLong = targetSeconds > 0 && speech > targetSeconds
  const floors = sum(lines.map(({ min }) => min))
  const ceilings = sum(lines.map(({ max }) => max))
  const budget = clamp(isTooLong ? floors : before, floors, ceilings)
  const shares = lines.map(({ line, min, max }) => ({
    seconds: budget * (before > 0 ? pauseSeconds(line) / before : 1 / lines.length),
    min,
    max,
  }))
  const pauses = balanced(shares, budget, 4)

  const length = speech + sum(pauses)
  const delta = targetSeconds - length
  let next = 0
  return {
    scenes: scenes.map((scene) => ({
      ...scene,
      narration: scene.narration.map((line) => ({
        ...line,
        pauseAfterMs: Math.round(pauses[next++]! * 1000),
      })),
    })),
    totalSeconds: rounded(length, 3),
    speechSeconds: rounded(speech, 3),
    pauseSeconds: rounded(sum(pauses), 3),
    deltaSeconds: rounded(delta, 3),
    needsRevision:
      targetSeconds > 0 && (lines.length === 0 || Math.abs(delta) / targetSeconds > REVISED_FROM),
    scale: speech + before > 0 ? rounded(length / (speech + before), 3) : 1,
  }
}
