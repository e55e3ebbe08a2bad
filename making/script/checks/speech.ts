import type { Entity, Scene } from '../records'
import { spokenOf } from '../words/characters'
import { charactersOf, isOnlyHeard, isWide, lineOf, nameOf, speakerOf } from './terms'

type Entities = readonly Entity[]

interface SpeakerOptions {
  /** Who films themselves goes on talking while we see what they see. */
  mayLookAround?: boolean
}

export function firstShotWithoutSpeaker(
  scene: Scene,
  entities: Entities,
  { mayLookAround = false }: SpeakerOptions = {},
) {
  for (const shot of scene.shots) {
    const speaker = speakerOf(shot, scene)
    if (mayLookAround && charactersOf(shot, entities).length === 0) continue
    if (speaker && entities.some(({ id }) => id === speaker) && !shot.entityIds.includes(speaker))
      return { shotId: shot.id, speaker, name: nameOf(speaker, entities), text: lineOf(shot, scene)!.text }
  }
  return null
}

/** The first spoken picture in which the face is too small to speak. */
export function firstDistantSpeech(scene: Scene, entities: Entities) {
  const shot = scene.shots.find((one) => isWide(one) && speakerOf(one, scene))
  if (!shot) return null
  const speaker = speakerOf(shot, scene)!
  return { text: lineOf(shot, scene)!.text, name: nameOf(speaker, entities), speaker, framing: shot.framing }
}

/** Pictures of a screenplay show whom it has in them, and sound where it says so, in the words of the picture. */
export function holdShotsToScript({ environmentId, narration, shots }: Scene, entities: Entities): void {
  const here = new Set(narration.flatMap(({ inFrame }) => inFrame ?? []))
  for (const shot of shots) {
    const line = lineOf(shot, { narration })
    if (!line?.action) continue
    shot.sfx = line.sfx ? shot.sfx || line.sfx : null
    const people = charactersOf(shot, entities)
    const isGone = (id: string) =>
      people.includes(id) && (!here.has(id) || (id === line.speaker && isOnlyHeard(line)))
    const left = shot.entityIds.filter((id) => !isGone(id))
    // Whose eyes one sees through is in no picture.
    const isMissing = (id: string) =>
      left.length === 0 || (shot.viewpoint !== 'pov' && id !== environmentId && !left.includes(id))
    shot.entityIds = [...left, ...(line.inFrame ?? []).filter(isMissing)]
    shot.stage = shot.stage.filter(({ id }) => !isGone(id))
  }
}

/** A recording drives one face: whoever listens is beside the frame. */
export function leaveSpeakersAlone(scene: Scene, entities: Entities): void {
  for (const shot of scene.shots) {
    const speaker = speakerOf(shot, scene)
    if (!speaker || !shot.entityIds.includes(speaker)) continue
    const listeners = charactersOf(shot, entities).filter((id) => id !== speaker)
    shot.entityIds = shot.entityIds.filter((id) => !listeners.includes(id))
    shot.stage = shot.stage.filter(({ id }) => !listeners.includes(id))
    // "Emil and Rosa quarrel" would have both in the picture.
    const gone = entities.filter(({ id }) => listeners.includes(id))
    if (spokenOf(shot.action, gone).length > 0) shot.action = shot.subjectAction || shot.action
  }
}
