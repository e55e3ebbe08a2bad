import type { Scene, Shot } from '../records'

/** Who is heard and seen speaking in a picture. */
export function speakerOfShot(shot: Shot, scene?: Pick<Scene, 'narration'> | null): string | null {
  if (!scene) return shot.continuity?.speakerId ?? null
  const line = scene.narration.find(({ id }) => id === shot.lineId)
  if (!line || line.kind === 'beat' || !line.speaker || line.speaker === 'narrator') return null
  // Hands have no mouth.
  return shot.framing !== 'detail' && shot.entityIds.includes(line.speaker) ? line.speaker : null
}
