import type { VideoForm } from '../kinds'
import type { Entity, Scene, Shot } from '../records'
import { leadsWithTravelVerb } from '../words/motion'
import { allFaults, type Check, check } from './check'
import { charactersOf, facesFront, movementOf, nameOf, pairsOf } from './terms'

interface ViewContext {
  /** Only pictures with somebody in them. */
  shots: readonly Shot[]
  entities: readonly Entity[]
  language: string
  allFront: boolean
}

const GOES_TO = /(?<!\p{L})(?:(?:to|towards?) (?:the|an?)|zu|zum|zur)(?!\p{L})/iu

const firstBlindWalk = ({ shots, entities, language }: ViewContext) =>
  shots.find((shot) => {
    const action = movementOf(shot)
    const heads = leadsWithTravelVerb(action, language) && (shot.target !== '' || GOES_TO.test(action))
    return facesFront(shot, entities) && (shot.travel === 'away' || heads) && shot.travel !== 'toward'
  })

const VIEW_CHECKS: readonly Check<ViewContext>[] = [
  check({
    find: firstBlindWalk,
    text: (shot, { entities }) => {
      const name = nameOf(charactersOf(shot, entities)[0], entities)
      const target = shot.target ? nameOf(shot.target, entities) : 'where they are going'
      return `In "${movementOf(shot)}", ${name} walks to ${target} while facing the camera — the destination would be behind them. Film ${name} from behind: "facing": "back", "faces": "away" for ${name}, "travel": "away", with ${target} ahead in the frame.`
    },
  }),
  check({
    when: ({ allFront, shots, entities }) =>
      allFront && shots.length >= 2 && shots.every((shot) => facesFront(shot, entities)),
    find: (context) =>
      firstBlindWalk(context) ??
      context.shots.find((shot) => leadsWithTravelVerb(movementOf(shot), context.language)) ??
      context.shots.at(-1),
    text: (shot) =>
      `Every picture of this scene shows its people facing the camera. At least one is another view: make "${movementOf(shot)}" a "back" or "profile" picture (and "faces" in its "stage" to match).`,
  }),
  check({
    find: ({ shots }) =>
      pairsOf(shots).find(([before, { travel }]) =>
        `${before.travel} ${travel}`.match(/^(?:away toward|toward away)$/),
      ),
    text: ([before, shot]) =>
      `"${movementOf(before)}" walks ${before.travel} from the camera and the very next picture ("${movementOf(shot)}") walks ${shot.travel} — pacing. Keep ONE walk at most, and make the other picture something done in place: a look, a reach, an action with the hands.`,
  }),
]

interface SceneView extends Pick<ViewContext, 'entities' | 'language'> {
  scene: Pick<Scene, 'shots'>
  form?: VideoForm | null
}

/** Whether people are seen from where their way makes sense. */
export const viewFaults = ({ scene, entities, language, form }: SceneView): string[] =>
  allFaults(VIEW_CHECKS, {
    shots: scene.shots.filter((shot) => charactersOf(shot, entities).length > 0),
    entities,
    language,
    allFront: !form?.shots.viewsFree,
  })
