import type { Entity, Scene, Shot } from '../records'
import { cameraClassOf } from '../words/camera'
import { callName } from '../words/characters'
import { wholeWords } from '../words/values'
import { allFaults, type Check, check, checkEach } from './check'
import { bodiesOf, labelOf, movementOf, nameOf, pairsOf, speakerOf } from './terms'

interface TakeContext {
  shots: readonly Shot[]
  entities: readonly Entity[]
  /** The picture that set the take's framing, viewpoint and move. */
  reference: Shot
  referenceName: string
  isSpokenCloser: (shot: Shot) => boolean
}

const mentions = (shot: Shot, name: string) =>
  wholeWords([name, callName(name)]).test([movementOf(shot), shot.action, ...shot.changes].join('. '))

/** Somebody who is there without coming, or gone without leaving. */
function suddenChange([before, shot]: readonly [Shot, Shot], { entities }: TakeContext) {
  const [was, is] = [bodiesOf(before, entities), bodiesOf(shot, entities)]
  const nameIt = (id: string | undefined) => (id ? nameOf(id, entities) : '')
  const came = nameIt(is.find((id) => !was.includes(id) && !mentions(shot, nameOf(id, entities))))
  if (came) return { shot, name: came, why: 'came' as const }
  const left = nameIt(
    was.find((id) => !is.includes(id) && ![before, shot].some((one) => mentions(one, nameOf(id, entities)))),
  )
  return left ? { shot, name: left, why: 'left' as const } : null
}

const TAKE_CHECKS: readonly Check<TakeContext>[] = [
  check({
    find: ({ shots, reference, isSpokenCloser }) =>
      shots.find((shot) => !isSpokenCloser(shot) && shot.framing !== reference.framing),
    text: (shot, { reference, referenceName }) =>
      `"${labelOf(shot)}" is "${shot.framing}" but ${referenceName} is "${reference.framing}". There are no cuts here: every picture keeps that framing ("${reference.framing}"). Show the moment inside that frame — the subject steps closer, turns, reaches — instead of re-framing.`,
  }),
  check({
    find: ({ shots, reference }) => shots.find(({ viewpoint }) => viewpoint !== reference.viewpoint),
    text: (shot, { reference, referenceName }) =>
      `"${labelOf(shot)}" is from "${shot.viewpoint}" but ${referenceName} is from "${reference.viewpoint}". One take, one viewpoint: keep "${reference.viewpoint}" on every picture.`,
  }),
  check({
    when: ({ reference }) => cameraClassOf(reference.camera),
    find: ({ shots, reference }) =>
      shots.find(({ camera }) => ![null, cameraClassOf(reference.camera)].includes(cameraClassOf(camera))),
    text: (shot, { reference }) =>
      `"${labelOf(shot)}" changes the camera move to "${shot.camera}". The take's camera is "${reference.camera}" — one slow continuous move, carried on in every picture of this scene.`,
  }),
  checkEach({
    findAll: (context) =>
      pairsOf(context.shots)
        .filter((pair) => !pair.some(context.isSpokenCloser))
        .flatMap((pair) => suddenChange(pair, context) ?? []),
    text: ({ shot, name, why }) =>
      why === 'came'
        ? `${name} is suddenly in "${labelOf(shot)}" and was not in the picture before. With no cuts nobody can just appear: either keep ${name} in the frame from picture 1, or make this picture's "subject_action" show ${name} walking in past a named anchor.`
        : `${name} is gone from "${labelOf(shot)}" without leaving. With no cuts nobody can vanish: keep ${name} in "entity_ids", or show ${name} walking out in this picture or the one before.`,
  }),
]

interface TakeOptions {
  /** The take began in the scene before, in the same place. */
  carriedFrom?: Shot | null
  /** A spoken line may be shot closer: the engine needs to see the mouth. */
  speechCloser?: boolean
}

/** Whether the pictures of a scene can be one unbroken take. */
export function takeFaults(
  scene: Scene,
  entities: readonly Entity[],
  { carriedFrom = null, speechCloser = false }: TakeOptions = {},
): string[] {
  const { shots } = scene
  const reference = carriedFrom ?? shots[0]
  if (!reference || shots.length < (carriedFrom ? 1 : 2)) return []
  return allFaults(TAKE_CHECKS, {
    shots,
    entities,
    reference,
    referenceName: carriedFrom
      ? "the take's first picture (the scene before, same place, no cut)"
      : 'picture 1',
    isSpokenCloser: (shot) => speechCloser && speakerOf(shot, scene) !== null,
  })
}
