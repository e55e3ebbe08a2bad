/*
 * Settles speakers in order of certainty: mouth answers first, then faces seen during the
 * remaining turns, and last a label of their own for voices without a face. The turns are changed
 * in place, and `person` is written only once the map from speaker to label is complete.
 */
import { applyMouthAnswers } from './mouth'
import { type Loose, listAt } from './read'
import { lengthOf } from './turns'
import type { FaceMoment, SpeechTurn } from './types'
import { OWN_VOICE_S, splitVoicesByFace, voiceFaceMap } from './voices'

/** Finds out which voice belongs to which face, and writes it into the turns. */
export function matchVoices(
  turns: SpeechTurn[],
  moments: readonly FaceMoment[],
  analysis: Loose,
  mouth: unknown,
) {
  if (mouth) applyMouthAnswers(turns, mouth)
  const open = turns.filter(({ mouthBy }) => !mouthBy)
  splitVoicesByFace(open, moments)
  const { faces: labelOf, shares } = voiceFaceMap(open, moments, listAt(analysis, 'audio.speakers.speakers'))
  // Mouth answers gave these turns a speaker that already contains the face, so the link counts in
  // full.
  for (const { speaker, mouthBy } of turns) {
    if (!speaker || !mouthBy) continue
    labelOf.set(speaker, mouthBy)
    shares.set(speaker, 1)
  }
  // People of whom only the voice is known.
  const heardOnly: string[] = []
  for (const speaker of new Set(turns.map((turn) => turn.speaker))) {
    if (!speaker || labelOf.has(speaker)) continue
    const seconds = turns.reduce((sum, turn) => sum + (turn.speaker === speaker ? lengthOf(turn) : 0), 0)
    // The tiny margin keeps a rounding error in the sum from dropping a voice that just reaches
    // the limit.
    if (seconds < OWN_VOICE_S - 1e-9) continue
    labelOf.set(speaker, `Voice ${speaker}`)
    heardOnly.push(`Voice ${speaker}`)
  }
  for (const turn of turns) turn.person = (turn.speaker && labelOf.get(turn.speaker)) || null
  return { labelOf, shares, heardOnly }
}
