/*
 * Works on both sides of a question put to somebody who can watch mouths: it lists each speaker's
 * turn with the faces visible around it, and later reads the scores that come back. Answers are
 * matched to turns by start and end alone, so those times must come back nearly unchanged.
 */
import { groupedBy, recordIn, rounded } from '@/common/basics'
import { faceMomentsOf, isDuring } from './faces'
import { frameSizeOf } from './frame'
import { type Loose, listAt, numberAt, readRecord, recordAt } from './read'
import { speechTurnsOf } from './turns'
import type { SpeechTurn } from './types'

const ASKED_AROUND = 0.6
const SMALLEST_FACE = 50 / 1080

/** For whoever can see whether a mouth moves: each turn with the faces that may speak it. */
export function speakerFaceQuestions(value: unknown) {
  const record = readRecord(value)
  if (!record) return null
  const analysis = recordAt(record, 'analysis')
  const turns = speechTurnsOf(record, analysis).filter(({ speaker }) => speaker)
  const { w, h } = frameSizeOf(record, analysis)
  const moments = faceMomentsOf(analysis, { w, h })
  if (turns.length === 0 || moments.length === 0) return null
  // The limit grows with the picture: 50 pixels at a height of 1080, about 33 at 720. An unknown
  // height counts as 1080.
  const smallest = (h || 1080) * SMALLEST_FACE
  return {
    frameSize: { w: w || 1920, h: h || 1080 },
    questions: turns.map((turn) => {
      const faces = moments.filter((moment) => moment.h >= smallest && isDuring(moment, turn, ASKED_AROUND))
      return {
        start: turn.start,
        end: turn.end,
        faces: [...groupedBy(faces, ({ id }) => id)].map(([label, own]) => ({
          label,
          boxes: own.map(({ t, x1, y1, x2, y2 }) => [t, x1, y1, x2, y2]),
        })),
      }
    }),
  }
}

const SURE = 0.8
const CLEARLY_MORE = 1.5
const SAME_TIME = 0.05

/** The face whose mouth clearly moved most; null when it is not clear. */
function verdictOf(answer: Loose): { face: string; score: number } | null {
  const faces = recordIn(answer.faces)
  const [best, second] = Object.entries(faces)
    .map(([face, entry]) => ({ face, score: numberAt(entry, 'score') ?? 0 }))
    .sort((a, b) => b.score - a.score)
  // A lone face needs only 0.8. Against a rival, 0.9 beats 0.6, since 1.5 × 0.6 is 0.9, but not
  // 0.7, which asks for 1.05. The small margin lets exact ties with the limit pass.
  if (!best || best.score < SURE || (second && best.score < CLEARLY_MORE * second.score - 1e-9)) return null
  return best
}

/** Settles who speaks where the mouths tell; gives for how many turns. */
export function applyMouthAnswers(turns: readonly SpeechTurn[], answer: unknown): number {
  const answers = listAt(answer, 'answers')
  const isClose = (a: number | null, b: number) => a !== null && Math.abs(a - b) <= SAME_TIME + 1e-9
  let settled = 0
  for (const turn of turns) {
    if (!turn.speaker) continue
    const found = answers.find(
      (one) => isClose(numberAt(one, 'start'), turn.start) && isClose(numberAt(one, 'end'), turn.end),
    )
    const verdict = found && verdictOf(found)
    if (!verdict) continue
    // The heard voice must be kept before the next line overwrites it. Speaker `S1` with face `f2`
    // becomes `S1~f2`, so one voice that was heard for two faces falls apart into two speakers.
    turn.voiceOf = turn.speaker
    turn.speaker = `${turn.speaker}~${verdict.face}`
    turn.mouthBy = verdict.face
    turn.mouthScore = rounded(verdict.score, 2)
    settled++
  }
  return settled
}
