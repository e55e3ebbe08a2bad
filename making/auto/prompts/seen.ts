import {
  type Entity,
  facingCamera,
  type NarrationLine,
  type Scene,
  type Shot,
  type Storyboard,
  speakerOfShot,
} from '@/making/script'

/** A shot with everything that the film knows of it. */
export interface Seen {
  storyboard: Storyboard
  /** Turned so that whoever speaks is seen speaking. */
  shot: Shot
  scene: Scene | null
  byId: ReadonlyMap<string, Entity>
  entities: readonly Entity[]
  /** People and things. */
  subjects: readonly Entity[]
  place: Entity | null
  line: NarrationLine | null
  /** The first person. */
  lead: Entity | null
  /** Who is seen saying its line; null for narrators and moments without words. */
  speaker: Entity | null
  /** Who says it from beside the camera. */
  unseen: Entity | null
}

/** A copy in which the speaker stands near enough, and turned so that the face is seen. */
export function turnSpeakerToCamera(shot: Shot, { scenes }: Pick<Storyboard, 'scenes'>): Shot {
  const scene = scenes.find(({ id }) => id === shot.sceneId)
  const speakerId = speakerOfShot(shot, scene) ?? shot.continuity.speakerId
  if (!speakerId) return shot
  const { continuity, stage, facing } = shot
  const at = continuity.sides?.[speakerId]
  return {
    ...shot,
    facing: facing === 'back' ? 'front' : facing,
    stage: stage.map((entry) => (entry.id === speakerId ? facingCamera(entry) : entry)),
    continuity: {
      ...continuity,
      speakerId,
      ...(at && { sides: { ...continuity.sides, [speakerId]: facingCamera(at) } }),
    },
  }
}

export function readShot(asPlanned: Shot, storyboard: Storyboard): Seen {
  const shot = turnSpeakerToCamera(asPlanned, storyboard)
  const byId = new Map(storyboard.entities.map((entity) => [entity.id, entity]))
  const scene = storyboard.scenes.find(({ id }) => id === shot.sceneId) ?? null
  const entities = shot.entityIds.flatMap((id) => byId.get(id) ?? [])
  const isPlace = ({ kind }: Entity) => kind === 'environment'
  const subjects = entities.filter((entity) => !isPlace(entity))
  const line = scene?.narration.find(({ id }) => id === shot.lineId) ?? null
  const isSpoken = line && line.kind !== 'beat' && line.speaker !== 'narrator'
  const speaker = (isSpoken && byId.get(line.speaker ?? '')) || null
  const isSeen = speaker !== null && shot.entityIds.includes(speaker.id)
  return {
    storyboard,
    shot,
    scene,
    byId,
    entities,
    subjects,
    place: entities.find(isPlace) ?? byId.get(scene?.environmentId ?? '') ?? null,
    line,
    lead: subjects.find(({ kind }) => kind === 'character') ?? null,
    speaker: isSeen ? speaker : null,
    unseen: isSeen ? null : speaker,
  }
}

/** What is done in a shot, in the words that its rules are found by. */
export const doneIn = ({ subjectAction, action }: Pick<Shot, 'subjectAction' | 'action'>): string =>
  `${subjectAction} ${action}`
