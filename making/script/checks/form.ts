import type { VideoForm } from '../kinds'
import type { Entity, Scene, Shot } from '../records'
import { firstVoicedCharacter } from '../words/characters'
import { leadsWithTravelVerb } from '../words/motion'
import { allFaults, type Check, check } from './check'
import { charactersOf, facesFront, isClose, isTalkingSize, isWide, movementOf, someoneFaces } from './terms'
import { HAND_VERBS } from './wordLists'

interface FormContext {
  shots: readonly Shot[]
  entities: readonly Entity[]
  products: readonly Entity[]
  creator: Entity | null
  rules: VideoForm['shots']
  /** Scene of the video. */
  isFirst: boolean
  isLast: boolean
}

const isProduct = (id: string | undefined, { products }: FormContext) => products.some((one) => one.id === id)
const showsProduct = (shot: Shot, context: FormContext) => shot.entityIds.some((id) => isProduct(id, context))

const talksToCamera = (shot: Shot, { entities }: FormContext) =>
  charactersOf(shot, entities).length > 0 && isTalkingSize(shot) && facesFront(shot, entities)

const isOtherView = (shot: Shot, { entities }: FormContext) =>
  charactersOf(shot, entities).length > 0 &&
  (shot.facing === 'back' || shot.facing === 'profile' || someoneFaces(shot, entities, 'away'))

const isWalk = (shot: Shot) => shot.travel !== '' || leadsWithTravelVerb(movementOf(shot))

/** Whether a picture is about the product, and does not only have it lying around. */
function isAboutProduct(shot: Shot, context: FormContext): boolean {
  if (!showsProduct(shot, context)) return false
  if (isClose(shot) && isProduct(shot.entityIds[0], context)) return true
  const text = `${movementOf(shot)} ${shot.proves}`.toLowerCase()
  return (
    context.products.some(({ name }) => text.includes(name.toLowerCase())) ||
    (HAND_VERBS.test(text) && shot.entityIds.length <= 3)
  )
}

const productNames = ({ products }: FormContext, between: string) =>
  products.map(({ name, id }) => name || id).join(between)

/** How many pictures a share of them is, when fewer are of that kind. */
function tooFew(context: FormContext, share: number | undefined, isWanted: (shot: Shot) => boolean) {
  const min = Math.ceil(context.shots.length * (share ?? 0) - 1e-9)
  const count = context.shots.filter(isWanted).length
  return count < min ? { count, min, total: context.shots.length } : null
}

const FORM_CHECKS: readonly Check<FormContext>[] = [
  check({
    when: ({ products }) => products.length > 0,
    find: (context) => tooFew(context, context.rules.productMin, (shot) => isAboutProduct(shot, context)),
    text: ({ count, min, total }, context) =>
      `The product (${productNames(context, ', ')}) is the SUBJECT of ${count} of ${total} pictures; an advert has it as the subject of at least ${min}: a hand opening it, spooning, pouring or holding it up ("subject_action" names the product and what the hand does with it), or a "close"/"detail" with the product first in "entity_ids". Listing its id behind a person doing something else does not count.`,
  }),
  check({
    when: ({ rules, isFirst }) => rules.hookShot && isFirst,
    find: ({ shots }) => shots.slice(0, 1).find((shot) => isWide(shot) || isWalk(shot)),
    text: (shot) =>
      `The FIRST picture ("${movementOf(shot)}") must be the hook: "close" or "medium", the product in the moment it works or the viewer's problem on a face, in the first three seconds — never a "wide", never someone walking.`,
  }),
  check({
    when: ({ rules }) => rules.walkMax !== undefined,
    find: ({ shots, rules }) => {
      const walks = shots.filter(isWalk)
      return walks.length > rules.walkMax! ? { walks } : null
    },
    text: ({ walks }, { rules }) =>
      `${walks.length} pictures of this scene are walks (${walks.map((shot) => `"${movementOf(shot)}"`).join(', ')}); an advert has ${rules.walkMax === 0 ? 'none' : `at most ${rules.walkMax}`}. Replace the rest with something done in place: a reach, an opening, a taste, a look — the product in the hand.`,
  }),
  check({
    when: ({ rules, isLast, products }) => rules.closesOnProduct && isLast && products.length > 0,
    find: (context) => {
      const last = context.shots.at(-1)!
      const people = charactersOf(last, context.entities)
      const { rules, creator } = context
      const isRight = rules.closesWithCreator
        ? creator && people.includes(creator.id) && talksToCamera(last, context)
        : people.length === 0
      return showsProduct(last, context) && isClose(last) && isRight ? null : last
    },
    text: (shot, context) =>
      context.rules.closesWithCreator
        ? `The last picture ("${movementOf(shot)}") must be ${context.creator?.name ?? 'the creator'} "close", "facing": "front", looking into the lens and holding ${productNames(context, ' / ')} up to it, label to the camera — the picture the call to action is said over.`
        : `The last picture of the advert ("${movementOf(shot)}") must be the PACK SHOT: the product alone, nobody in frame, "close" or "detail", "facing": "front", on a clean surface with its label to the camera — the picture its name and the call to action are said over.`,
  }),
  check({
    when: ({ creator, shots }) => creator && shots.length >= 2,
    find: (context) => tooFew(context, context.rules.toCameraMin, (shot) => talksToCamera(shot, context)),
    text: ({ count, min, total }, { creator }) =>
      `${creator!.name} talks to the camera in ${count} of ${total} pictures; in a vlog it is at least ${min}: "medium" or "close", "facing": "front", ${creator!.name} looking into the lens at arm's length.`,
  }),
  check({
    when: ({ creator }) => creator,
    find: (context) =>
      tooFew(context, context.rules.protagonistMin, (shot) => {
        const people = charactersOf(shot, context.entities)
        return people.length === 0 || people.includes(context.creator!.id)
      }),
    text: ({ count, total }, { creator }) =>
      `${creator!.name} is in only ${count} of ${total} pictures. This is ${creator!.name}'s vlog: every picture has ${creator!.name} in it, or is what ${creator!.name} sees.`,
  }),
  check({
    when: ({ shots, entities }) =>
      shots.length >= 3 && shots.some((shot) => charactersOf(shot, entities).length > 0),
    find: (context) => tooFew(context, context.rules.otherViewMin, (shot) => isOtherView(shot, context)),
    text: ({ count, min, total }) =>
      `Only ${count} of ${total} pictures see the person from behind or in profile; at least ${min} must: what they walk into or look at, seen over their shoulder ("facing": "back", "travel": "away").`,
  }),
  check({
    when: ({ shots }) => shots.length >= 2,
    find: (context) => tooFew(context, context.rules.wideMin, isWide),
    text: ({ count, min, total }) =>
      `${count} of ${total} pictures are "wide" or "full"; this kind of film observes from a distance — at least ${min} must be.`,
  }),
  check({
    when: ({ rules }) => rules.noFaceToCamera,
    find: ({ shots, entities }) =>
      shots.find(
        (shot) =>
          charactersOf(shot, entities).length > 0 &&
          isTalkingSize(shot) &&
          someoneFaces(shot, entities, 'camera'),
      ),
    text: (shot) =>
      `In "${movementOf(shot)}" someone faces the camera. Nobody performs for this camera: it observes — "faces" left, right or away, the person doing what the sentence says.`,
  }),
]

/** Whether a scene's pictures are those of its kind of video. */
export function formShotFaults(
  scene: Pick<Scene, 'shots'>,
  entities: readonly Entity[],
  form: VideoForm | null | undefined,
  { isLast = false, isFirst = false }: { isLast?: boolean; isFirst?: boolean } = {},
): string[] {
  if (!form || scene.shots.length === 0) return []
  return allFaults(FORM_CHECKS, {
    shots: scene.shots,
    entities,
    products: entities.filter(({ kind }) => kind === 'object'),
    creator: firstVoicedCharacter(entities),
    rules: form.shots,
    isFirst,
    isLast,
  })
}
