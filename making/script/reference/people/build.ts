/*
 * Turns raw people into finished ones by joining what is known of each label: a name, a view, a
 * voice clip and the turns they speak. Turns count only if voices were matched to faces; with null
 * `shares` the voice clip is looked up by face label instead. Names are handed out in the order of
 * the raw list, so that order decides who keeps a name claimed twice.
 */
import { bestFaceView, faceViewOf } from '../faces'
import { isGenericLabel, selfIntroducedName } from '../names'
import { type Loose, listAt, textAt } from '../read'
import { longestRange } from '../turns'
import type { FaceMoment, ReferencePerson, SpeechTurn } from '../types'
import { voiceClipForFace, voiceClipOfTurns } from '../voiceClips'
import type { RawPerson } from './raw'

interface Film {
  analysis: Loose
  turns: readonly SpeechTurn[]
  moments: readonly FaceMoment[]
  /** Names that were heard, by label. */
  names: ReadonlyMap<string, string>
  /** Null when voices could not be matched to faces. */
  shares: ReadonlyMap<string, number> | null
}

const UNNAMED = /^(?:voice [a-z]{1,2}\d*|person|people|man|woman)$/i

const speakersOf = (turns: readonly SpeechTurn[]) => [
  ...new Set(turns.flatMap(({ speaker }) => speaker ?? [])),
]

/** The turns that sound like this person for sure. */
function clearTurns(own: readonly SpeechTurn[], shares: ReadonlyMap<string, number>): SpeechTurn[] {
  const confirmed = own.filter(({ mouthBy }) => mouthBy)
  if (confirmed.length > 0) return confirmed
  // A speaker without a recorded share counts as certain.
  const shareOf = (speaker: string) => shares.get(speaker) ?? 1
  const speakers = speakersOf(own)
  const main = speakers.filter((speaker) => shareOf(speaker) >= 0.5)
  const [surest] = speakers.sort((a, b) => shareOf(b) - shareOf(a))
  // Shares of 0.6, 0.5 and 0.3 keep the first two speakers. With 0.4 and 0.3 none reaches half, so
  // only the 0.4 one stays, which avoids a mixture of doubtful voices.
  const chosen = main.length > 0 ? main : [surest]
  return own.filter(({ speaker }) => chosen.includes(speaker!))
}

/** Everybody in a film with a name, a picture and a voice, as far as they are known. */
export function referencePeople(raw: readonly RawPerson[], film: Film): ReferencePerson[] {
  const { analysis, turns, moments, names, shares } = film
  const taken = new Set<string>()
  let figures = 0

  // Call it once per person: each call claims a name and may advance the counter.
  const nameOf = (label: string) => {
    const isUnnamed = isGenericLabel(label) || UNNAMED.test(label)
    let name = isUnnamed ? names.get(label) || selfIntroducedName(analysis, label) : label
    // Names are compared without regard to case. A second "Anna" becomes "Figure 1", and the
    // counter runs on past figures already taken.
    while (!name || taken.has(name.toLowerCase())) name = `Figure ${++figures}`
    taken.add(name.toLowerCase())
    return name
  }

  return raw.map((person) => {
    const { label } = person
    const own = shares ? turns.filter((turn) => turn.person === label) : []
    const confirmed = own.filter(({ mouthBy }) => mouthBy)
    // Sorts a copy; the turn with the highest mouth score supplies the voice anchor, and without
    // confirmed turns there is none.
    const [surest] = [...confirmed].sort((a, b) => (b.mouthScore ?? 0) - (a.mouthScore ?? 0))
    const appearances = listAt(analysis, 'faces').find((face) => textAt(face, 'id') === label)
    return {
      label,
      name: nameOf(label),
      looks: person.looks,
      seen: person.seen ?? listAt(appearances, 'appearances').length,
      view: person.isHeardOnly
        ? null
        : ((shares && bestFaceView(label, moments, own)) ?? person.view ?? faceViewOf(analysis, label)),
      voiceClip: shares ? voiceClipOfTurns(clearTurns(own, shares)) : voiceClipForFace(analysis, label),
      ...(surest && { voiceAnchor: { ...longestRange(surest), text: surest.text } }),
      ...(shares && { voices: speakersOf(own) }),
    }
  })
}
