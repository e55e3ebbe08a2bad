import type { BodyState, Entity, Scene } from '@/making/script'
import { describeBodyState } from './describe'

const SYSTEM =
  "You are a film continuity supervisor. You track, shot by shot, each character's body and props so that every action follows from what happened before. Answer as strict JSON only."

const RULES = [
  "For EVERY shot give each character's state at its START and at its END: posture (standing | sitting | kneeling | lying, or else what they do: swimming, running…), near (where they are: on the sofa, at the desk, next to which thing), holding (things in their hands), note (what changed: fell, was hit, sat down on the throne…). The END of a shot is the START of the next shot; only between scenes time may pass, and the first START says where everybody is by then.",
  'If a shot\'s action contradicts its start state (someone who already stands stands up, someone who lies on the floor walks, a thing is used that nobody holds), put what is wrong into "conflict" and the action rewritten so that it follows from the state into "fix", for example "Lord X, still on the floor, pushes himself up".',
  'Answer: {"shots":[{"id":"<shot id>","start":{"<char id>":{"posture":"...","near":"...","holding":[],"note":""}},"end":{...},"conflict":"" ,"fix":""}]}',
]

interface SceneStart {
  scene: Scene
  placeName?: string
  cast: readonly Entity[]
  states: ReadonlyMap<string, BodyState>
}

/** Asks a model who sits, stands and holds what, shot by shot. */
export function buildContinuityPrompt({ scene, placeName = 'the place', cast, states }: SceneStart) {
  const spoken = scene.narration.filter(({ kind, speaker }) => kind === 'speech' && speaker !== 'narrator')
  const texts = new Map(spoken.map(({ id, text }) => [id, text.trim()]))
  const people = cast.map(({ id, name }) => {
    const state = states.get(id)
    return `- ${id} (${name}): ${state ? describeBodyState(state) : 'standing, nothing in hand'}`
  })
  const shots = scene.shots.map(({ id, entityIds, subjectAction, action, lineId }) => {
    const said = texts.get(lineId ?? '')
    return `- ${id}: [${entityIds.join(', ')}] ${subjectAction || action}${said ? ` — says: "${said}"` : ''}`
  })
  const user = [
    `SCENE ${scene.id} in ${placeName}.`,
    'THE STATE BEFORE THIS SCENE (from the shots before):',
    ...people,
    'THE SHOTS, IN ORDER (who is in it, what happens, what is said):',
    ...shots,
    '',
    ...RULES,
  ].join('\n')
  return { system: SYSTEM, user }
}
