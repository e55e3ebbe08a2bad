import { groupedBy } from '@/common/basics'
import { isDuring } from './faces'
import { type Loose, textAt } from './read'
import { lengthOf } from './turns'
import type { FaceMoment, SpeechTurn } from './types'

/** So much speech makes a voice of its own. */
export const OWN_VOICE_S = 2
/** A face that has a voice takes another one only when it is clearly theirs. */
const SECOND_VOICE = 0.5

/** How much each face is in the middle of the picture while these turns are spoken. */
function faceWeights(turns: readonly SpeechTurn[], moments: readonly FaceMoment[]): Map<string, number> {
  const weights = new Map<string, number>()
  for (const moment of moments)
    if (moment.biggest && turns.some((turn) => isDuring(moment, turn)))
      weights.set(moment.id, (weights.get(moment.id) ?? 0) + moment.share * moment.centre)
  return weights
}

const bySpeaker = (turns: readonly SpeechTurn[]) =>
  groupedBy(
    turns.filter(({ speaker }) => speaker),
    ({ speaker }) => speaker!,
  )

/** Gives voices to faces, the surest pair first; `shares` is how sure each is. */
export function voiceFaceMap(
  turns: readonly SpeechTurn[],
  moments: readonly FaceMoment[],
  engineSpeakers: readonly Loose[] = [],
): { faces: Map<string, string>; shares: Map<string, number> } {
  const pairs: { voice: string; face: string; share: number }[] = []
  const seen = new Set<string>()
  for (const [voice, own] of bySpeaker(turns)) {
    const weights = faceWeights(own, moments)
    const total = [...weights.values()].reduce((sum, weight) => sum + weight, 0)
    if (total > 0) seen.add(voice)
    for (const [face, weight] of weights) if (weight > 0) pairs.push({ voice, face, share: weight / total })
  }
  const faces = new Map<string, string>()
  const shares = new Map<string, number>()
  const taken = new Set<string>()
  for (const { voice, face, share } of pairs.sort((a, b) => b.share - a.share)) {
    if (faces.has(voice) || (taken.has(face) && share < SECOND_VOICE)) continue
    faces.set(voice, face)
    shares.set(voice, share)
    taken.add(face)
  }
  for (const speaker of engineSpeakers) {
    const [voice, face] = [textAt(speaker, 'id'), textAt(speaker, 'face.id')]
    if (voice && face && !faces.has(voice) && !seen.has(voice)) faces.set(voice, face)
  }
  return { faces, shares }
}

export function splitVoicesByFace(turns: SpeechTurn[], moments: readonly FaceMoment[]): SpeechTurn[] {
  const { faces } = voiceFaceMap(turns, moments)
  const known = new Set(faces.values())
  for (const [voice, own] of bySpeaker(turns)) {
    if (!faces.has(voice)) continue
    const faceOf = (turn: SpeechTurn) => {
      const [top] = [...faceWeights([turn], moments)].sort(([, a], [, b]) => b - a)
      return top?.[0] ?? null
    }
    let number = 2
    for (const [face, group] of groupedBy(own, faceOf)) {
      const seconds = group.reduce((sum, turn) => sum + lengthOf(turn), 0)
      if (!face || known.has(face) || seconds < OWN_VOICE_S) continue
      for (const turn of group) {
        turn.voiceOf = voice
        turn.speaker = voice + number
      }
      number++
    }
  }
  return turns
}
