import { soundSourceOf } from '@/common/audio'
import { isSameTime } from '@/common/project'
import type { PlannedSound, SoundPiece } from './soundPlan'

/** Pieces of a recording that go on at their cuts, as one sound: tools begin nothing anew there. */
export interface JoinedSound extends PlannedSound {
  /** As they were cut, in their order. */
  parts: readonly PlannedSound[]
}

/** Whatever makes the same place of a recording sound the same. */
const soundOf = ({ clip, media, trackPath }: PlannedSound) =>
  JSON.stringify([
    ...[trackPath, soundSourceOf(clip, media), clip.isToneGenerator && clip.toneParams],
    ...[clip.speed?.audio?.keepPitch, clip.audio?.effects ?? {}],
  ])

/** Pieces that follow those before as if nothing had been cut; null when something was. */
function goOn(pieces: readonly SoundPiece[], next: readonly SoundPiece[]): SoundPiece[] | null {
  const [last, first] = [pieces.at(-1)!, next[0]!]
  const place = last.source + (first.start - last.start) * last.rate
  if (first.start > last.end + 1e-6 || !isSameTime(place, first.source)) return null
  if (first.rate === last.rate)
    return [...pieces.slice(0, -1), { ...last, end: Math.max(first.end, last.end) }, ...next.slice(1)]
  return isSameTime(first.start, last.end) ? [...pieces, ...next] : null
}

function inOne(parts: readonly PlannedSound[], pieces: SoundPiece[]): JoinedSound {
  const [first] = parts as [PlannedSound]
  if (parts.length === 1) return { ...first, parts }
  const at = (time: number) => {
    const heard = parts.filter(({ pieces }) => pieces[0]!.start <= time && time < pieces.at(-1)!.end)
    return heard.length > 0 ? heard : [time < pieces[0]!.start ? first : parts.at(-1)!]
  }
  const levelAt = (time: number) => at(time).reduce((sum, part) => sum + part.levelAt(time), 0)
  // Where two fade into each other, each counts as much as it is heard.
  const mean = (pick: (part: PlannedSound) => number, time: number) => {
    const heard = at(time)
    const level = levelAt(time)
    return heard.length === 1 || level === 0
      ? pick(heard[0]!)
      : heard.reduce((sum, part) => sum + pick(part) * part.levelAt(time), 0) / level
  }
  return {
    ...first,
    parts,
    pieces,
    levelAt,
    volumeAt: (time) => mean((part) => part.volumeAt(time), time),
    panAt: (time) => mean((part) => part.panAt(time), time),
  }
}

export function joinedSounds(sounds: readonly PlannedSound[]): JoinedSound[] {
  const joined: { parts: PlannedSound[]; pieces: SoundPiece[] }[] = []
  const last = new Map<string, (typeof joined)[number]>()
  for (const sound of sounds.toSorted((a, b) => a.pieces[0]!.start - b.pieces[0]!.start)) {
    const key = soundOf(sound)
    const before = last.get(key)
    const pieces = before && goOn(before.pieces, sound.pieces)
    if (before && pieces) {
      before.parts.push(sound)
      before.pieces = pieces
      continue
    }
    const next = { parts: [sound], pieces: sound.pieces }
    joined.push(next)
    last.set(key, next)
  }
  return joined.map(({ parts, pieces }) => inOne(parts, pieces))
}
