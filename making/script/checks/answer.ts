import type { VideoForm } from '../kinds'
import type { Entity, Scene, Shot } from '../records'
import { wordsOf } from '../words/sentences'
import { type Check, check, firstFaults } from './check'
import { formShotFaults } from './form'
import { sceneGrammarFaults } from './grammar'
import { firstEmptyShot, firstRepeatedPicture } from './movement'
import { uniformJoins } from './scene'
import { firstDistantSpeech, firstShotWithoutSpeaker } from './speech'
import { takeFaults } from './take'
import { movementOf, speakerOf } from './terms'

export interface AnswerContext {
  scene: Scene
  entities: readonly Entity[]
  /** Scenes whose pictures stand. */
  earlier: readonly Scene[]
  language: string
  form: VideoForm
  seamless: boolean
  speakerAlone: boolean
  carriedFrom: Shot | null
  /** Of the video. */
  isFirst: boolean
  isLast: boolean
  /** Actions in which nothing happens. */
  still?: ReadonlySet<string>
}

type Repeated = NonNullable<ReturnType<typeof firstRepeatedPicture>>

const REPEATED_TEXTS: Readonly<Record<Repeated['why'], (found: Repeated) => string>> = {
  movement: ({ action, earlier }) => `"${action}" repeats the movement of an earlier picture ("${earlier}")`,
  framing: ({ action, earlier }) =>
    `the picture "${action}" has the same framing, facing, viewpoint and camera as an earlier one (${earlier})`,
  consecutive: ({ earlier }) => `two pictures in a row share ${earlier}`,
  camera: ({ earlier }) =>
    `two pictures in a row make the same camera move (${earlier}); consecutive pictures need moves from different families — a reveal, a track, a push, an arc, a point-of-view`,
}

export const grammarFaultsOf = ({ scene, entities, language, ...options }: AnswerContext): string[] =>
  sceneGrammarFaults(scene, entities, language, options)

export const formFaultsOf = ({ scene, entities, form, ...place }: AnswerContext): string[] =>
  formShotFaults(scene, entities, form, place)

export const takeFaultsOf = ({ scene, entities, seamless, carriedFrom, speakerAlone }: AnswerContext) =>
  seamless ? takeFaults(scene, entities, { carriedFrom, speechCloser: speakerAlone }) : []

/** What must be right about the pictures of a scene, the worst first. */
const ANSWER_CHECKS: readonly Check<AnswerContext>[] = [
  check({
    find: ({ scene, entities, form }) =>
      firstShotWithoutSpeaker(scene, entities, { mayLookAround: form.speaker === 'protagonist' }),
    text: ({ text, name, speaker }) =>
      `The picture for "${text}" does not show ${name}, who is speaking it. Put "${speaker}" first in that picture's "entity_ids".`,
  }),
  check({
    when: ({ speakerAlone }) => speakerAlone,
    find: ({ scene, entities }) => firstDistantSpeech(scene, entities),
    text: ({ text, name, speaker, framing }) =>
      `The picture for "${text}" is "${framing}". On this engine the recording drives ONE face: make it "medium" or "close" on ${name} with "entity_ids": ["${speaker}"] and nobody else's face in the frame — the others turned away, behind, or just out of frame.`,
  }),
  check({
    find: ({ scene }) => firstEmptyShot([scene]),
    text: ({ why, action }) =>
      why === 'repeated'
        ? `"${action}" is the movement on three or more pictures. Each sentence needs its OWN concrete movement.`
        : `The picture for a sentence has no real movement ("${action}"). "action" and "subject_action" must each say, in a full phrase, what visibly happens.`,
  }),
  check({
    // A speaking face moves by speaking.
    find: ({ scene, still, speakerAlone }) =>
      scene.shots.find(
        (shot) => still?.has(movementOf(shot)) && !(speakerAlone && speakerOf(shot, scene) !== null),
      ),
    text: (shot) =>
      `In "${movementOf(shot)}" a viewer sees nothing happen. Give a body or an object a movement that can't be missed: it travels across the frame, strikes, leaps, dives, opens, breaks through, turns fully around. If the sentence is about a sound, a signal or an idea, a body performs its CONSEQUENCE. The small motions (a ripple, a glint, a breath) are "secondary_motion".`,
  }),
  takeFaultsOf,
  check({
    when: ({ seamless }) => !seamless,
    find: ({ scene, earlier }) => firstRepeatedPicture(earlier, scene),
    text: (found) =>
      `${REPEATED_TEXTS[found.why](found)}. Every picture in the video must be its own: change the framing, the viewpoint or the camera, and give it its own movement.`,
  }),
  check({
    find: ({ scene }) => scene.shots.find(({ proves }) => wordsOf(proves).length < 4),
    text: (shot) =>
      `The picture "${movementOf(shot)}" is missing "proves": in one clause, the thing a viewer SEES that makes its sentence true.`,
  }),
  check({
    when: ({ seamless, scene, entities }) =>
      !seamless &&
      !scene.narration.some(({ speaker }) =>
        entities.some(({ id, kind }) => id === speaker && kind === 'character'),
      ),
    find: ({ scene, entities }) => (uniformJoins(scene, entities) === 'continue' ? scene : null),
    text: () =>
      'Every picture in this scene carries on from the previous one. Let some pictures start fresh: another viewpoint, or another subject.',
  }),
  (context) => [...grammarFaultsOf(context), ...formFaultsOf(context)],
]

/** What to mend first in a scene's pictures; all further checks wait for it. */
export const answerFaults = (context: AnswerContext): string[] => firstFaults(ANSWER_CHECKS, context)
