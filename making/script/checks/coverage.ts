import type { Entity, Scene, Shot } from '../records'
import { cameraClassOf } from '../words/camera'
import { allFaults, type Check, check, checkEach } from './check'
import {
  charactersOf,
  framingStep,
  isTalkingSize,
  isTwoShot,
  labelOf,
  nameOf,
  pairsOf,
  speakerOf,
} from './terms'

interface CoverageContext {
  scene: Scene
  entities: readonly Entity[]
}

const viewpointOf = ({ viewpoint }: Shot) => viewpoint ?? 'master'
const angleOf = ({ angle }: Shot) => angle ?? 'eye'

/** Two pictures from one place of the camera carry the take on only one size apart, or on the same face. */
function isSameSetup([before, shot]: readonly [Shot, Shot], { scene, entities }: CoverageContext): boolean {
  if (viewpointOf(before) !== viewpointOf(shot) || angleOf(before) !== angleOf(shot)) return false
  const steps = Math.abs(framingStep(before) - framingStep(shot))
  const goesOn =
    steps === 0 &&
    charactersOf(before, entities)[0] === charactersOf(shot, entities)[0] &&
    speakerOf(before, scene) === speakerOf(shot, scene)
  return steps !== 1 && !goesOn
}

const spokenShots = ({ scene }: CoverageContext) => scene.shots.filter((shot) => speakerOf(shot, scene))

/** People answer each other. */
const isExchange = (context: CoverageContext) =>
  new Set(spokenShots(context).map((shot) => speakerOf(shot, context.scene))).size >= 2

function crossesTheLine(
  [before, shot]: readonly [Shot, Shot],
  { scene, entities }: CoverageContext,
): boolean {
  if (viewpointOf(shot) !== 'opposite' || viewpointOf(before) === 'opposite') return false
  const [asked, answered] = [speakerOf(before, scene), speakerOf(shot, scene)]
  const isReply = asked && answered && asked !== answered
  const isLed =
    isTwoShot(before, entities) || [before, shot].some(({ camera }) => cameraClassOf(camera) === 'arc')
  return [before, shot].some((one) => charactersOf(one, entities).length >= 2) && !isReply && !isLed
}

const COVERAGE_CHECKS: readonly Check<CoverageContext>[] = [
  check({
    find: (context) => pairsOf(context.scene.shots).find((pair) => isSameSetup(pair, context)),
    text: ([before, shot]) =>
      `"${labelOf(shot)}" is shot from the same camera position as the picture before it ("${viewpointOf(before)}", ${angleOf(before)} level) and at the same size. Either move the camera — another "viewpoint" or another "angle" — or move it IN: the same position one framing step closer or wider, which carries the take on without a cut.`,
  }),
  check({
    when: ({ scene }) => scene.shots.length >= 4 && new Set(scene.shots.map(viewpointOf)).size === 1,
    find: ({ scene }) => scene.shots[0],
    text: (shot, { scene }) =>
      `All ${scene.shots.length} pictures of this scene are shot from one camera position (${viewpointOf(shot)}). Cover it like a film: at least 2 different "viewpoint" values — the establishing "master", then "over_shoulder" or "left"/"right" for the closer pictures, "opposite" for a reply, "pov" for what someone sees.`,
  }),
  checkEach({
    findAll: ({ scene }) =>
      (['overhead', 'dutch'] as const)
        .map((angle) => ({ angle, count: scene.shots.filter((shot) => shot.angle === angle).length }))
        .filter(({ count }) => count > 1),
    text: ({ angle, count }) =>
      `${count} pictures are "${angle}". That angle says something particular and loses it when it is the house style — keep one at most in a scene, on the picture that needs it.`,
  }),
  check({
    find: ({ scene, entities }) =>
      scene.shots.find((shot) => shot.viewpoint === 'pov' && charactersOf(shot, entities).length > 0),
    text: (shot, { entities }) => {
      const names = charactersOf(shot, entities).map((id) => nameOf(id, entities))
      return `"${labelOf(shot)}" is a "pov" picture but still lists ${names.join(', ')} in "entity_ids". A point of view is what that person SEES — they are not in their own picture. Either drop them from "entity_ids" or use another "viewpoint".`
    },
  }),
  check({
    when: isExchange,
    find: (context) =>
      spokenShots(context).find(
        (shot) =>
          !isTalkingSize(shot) ||
          shot.facing === 'back' ||
          shot.facing === 'profile' ||
          shot.travel === 'away',
      ),
    text: (shot, { scene, entities }) =>
      `"${labelOf(shot)}" is the picture of ${nameOf(speakerOf(shot, scene), entities) || 'the speaker'} speaking, but it is "${shot.framing}", "${shot.facing}"${shot.travel === 'away' ? ' and walking away' : ''}. A line is seen being said: "medium" or "close", "facing": "front" or "three_quarter", and the speaker not walking off.`,
  }),
  check({
    when: isExchange,
    find: (context) =>
      pairsOf(spokenShots(context)).find(
        ([before, shot]) =>
          speakerOf(before, context.scene) !== speakerOf(shot, context.scene) &&
          viewpointOf(before) === viewpointOf(shot) &&
          viewpointOf(shot) !== 'master',
      ),
    text: ([before, shot], { scene, entities }) => {
      const second = nameOf(speakerOf(shot, scene), entities) || 'The reply'
      const first = nameOf(speakerOf(before, scene), entities) || 'the line before'
      return `${second} answers from the same camera position as ${first}. Cover the exchange as shot and reverse shot: the speaker "over_shoulder" from one side, the reply from "opposite" — the listener's shoulder in the near corner of the frame each time.`
    },
  }),
  check({
    find: (context) => pairsOf(context.scene.shots).find((pair) => crossesTheLine(pair, context)),
    text: ([before, shot]) =>
      `"${labelOf(shot)}" jumps to the "opposite" side of the scene straight after "${labelOf(before)}". That swaps left and right for the viewer. Cross the line the way a film does: put a "wide" or "full" two-shot before it, or let the camera arc around ("camera": "arc around") so the viewer travels with it.`,
  }),
]

/** Whether the camera moves through a scene as it does in a film; a single take has its own rules. */
export const cameraCoverageFaults = ({
  seamless,
  ...context
}: CoverageContext & { seamless?: boolean }): string[] =>
  seamless || context.scene.shots.length < 2 ? [] : allFaults(COVERAGE_CHECKS, context)
