import type { Entity, Shot, Storyboard, StyleBible } from '@/making/script'
import { shotStatesOf } from './bodies'
import { cameraMoveFor, cameraMoveSentence, steadyCameraSentence } from './camera'
import {
  actionOf,
  directionUnlessTravel,
  endsOnSentence,
  offFrameOf,
  returnToPlacePhrase,
  stillTrueIn,
} from './carryOver'
import { type CompiledShotPrompt, clipSeed } from './compiled'
import { framingSentence } from './framing'
import { hasDetailedStyle, styleText } from './look'
import {
  LISTENER_NEGATIVES,
  objectNegatives,
  ownNegatives,
  returnNegatives,
  walkNegatives,
} from './negatives'
import { nameWithDescriptor } from './people'
import { PHYSICS_SENTENCE } from './physics'
import {
  placedSubjects,
  placementPhrase,
  shotPositionPhrase,
  stagePositionOf,
  whereThingsStand,
} from './placement'
import { readShot, type Seen } from './seen'
import { type EngineFacts, listenerPhrase } from './speech'
import { soundtrackSentence, spokenLineSentence, withoutAvertedGestures } from './spokenLine'
import { handsRules, objectsInShot } from './things'
import { asSentence, capitalised, joinPresent, labelled } from './words'

export interface PlainVideoOptions {
  engine?: EngineFacts
  hasStartImage?: boolean
  /** A closing picture goes along too. */
  hasEndImage?: boolean
  chained?: boolean
  /** The take before barely moved. */
  motionBoost?: boolean
  attempt?: number
  /** The engine says the words itself. */
  modelSpeaks?: boolean
  /** A recording drives the mouth. */
  recordedVoice?: boolean
  /** Distances between people and things. */
  layoutLine?: string
  /** What the user wants to be different in this shot. */
  userNote?: string
}

const isLtxEngine = ({ id = '' }: EngineFacts) => /^ltx/i.test(id)

const looks = ({ name, descriptor, wardrobe, gear }: Entity): string =>
  joinPresent([name, descriptor, labelled('wearing ', wardrobe), labelled('carrying ', gear)])

/** Who and where: a start picture shows it already. */
function whoAndWhere({ subjects, place, shot }: Seen, hasStartImage: boolean): string[] {
  if (hasStartImage) return [labelled('In frame: ', subjects.map(nameWithDescriptor).join('; '))]
  return [
    framingSentence(shot),
    ...subjects.map(looks),
    place
      ? `Setting: ${joinPresent([place.descriptor || place.name, labelled('lit by ', place.lighting)])}`
      : '',
  ]
}

function placements({ subjects, shot }: Seen): string {
  const placed = placedSubjects(subjects)
    .slice(0, 3)
    .flatMap((entity) => {
      const position = stagePositionOf(shot, entity.id)
      return position ? [placementPhrase(entity, position, true)] : []
    })
  return placed.join('; ')
}

function actionSentence({ shot, speaker }: Seen, isTalking: boolean, motionBoost = false): string {
  const action = joinPresent(
    [joinPresent([actionOf(shot), directionUnlessTravel(shot)]), shot.secondaryMotion],
    '; ',
  )
  if (!isTalking) return (motionBoost && !speaker ? 'Large, unmistakable movement: ' : '') + action
  const rest = withoutAvertedGestures(action)
  const gesture = rest === speaker!.name ? '' : labelled('; any gesture is small: ', rest)
  return `While talking, ${speaker!.name} keeps the same place and pose as in the opening picture (seated stays seated, standing stays standing), facing the camera${gesture}`
}

function speechSentences(seen: Seen, isTalking: boolean, isHeard: boolean): string[] {
  const { speaker, unseen, line, storyboard } = seen
  const listeners = listenerPhrase(seen)
  if (speaker && line && isTalking)
    return [
      spokenLineSentence(line, speaker, storyboard.brief.language),
      asSentence(
        `${speaker.name}'s lips, jaw and face move exactly with every word, in time with the voice; after the last word the mouth closes and stays still, and nothing more is said`,
      ),
      asSentence(listeners),
    ]
  if (unseen && line && isHeard)
    return [
      spokenLineSentence(line, unseen, storyboard.brief.language),
      asSentence(
        `The voice comes from beside the camera; ${unseen.name} is never in the picture, and nobody in it speaks`,
      ),
    ]
  if (speaker && line) {
    const speaking = `${speaker.name} is speaking${labelled(' ', line.tone)}, lips moving with the words, no text on screen`
    return [asSentence(joinPresent([speaking, listeners], '; '))]
  }
  return line?.kind === 'beat' ? [asSentence(`Nobody speaks${labelled('; we hear ', line.sfx ?? '')}`)] : []
}

function lookSentence(style: StyleBible, hasStartImage: boolean): string {
  if (hasDetailedStyle(style)) return styleText({ ...style, films: '' })
  return hasStartImage ? style.look : joinPresent([style.look, style.palette.join(', '), style.grade])
}

/** One paragraph of short sentences, which the engines of this machine follow best. */
export function buildPlainVideoPrompt(
  planned: Shot,
  storyboard: Storyboard,
  options: PlainVideoOptions,
): CompiledShotPrompt {
  const { engine = {}, hasStartImage = false, chained, motionBoost, attempt = 0 } = options
  const seen = readShot(planned, storyboard)
  const { shot, lead, speaker, unseen } = seen
  const { styleBible } = storyboard
  const isLtx = isLtxEngine(engine)
  const isTalking = Boolean(speaker && isLtx && (options.modelSpeaks || options.recordedVoice))
  const isHeard = isTalking || Boolean(unseen && isLtx && options.modelSpeaks)
  const isClose = shot.framing === 'close' || shot.framing === 'detail'
  const isFaceShot = speaker !== null || (lead !== null && isClose)
  const position = shotPositionPhrase(seen)
  const back = returnToPlacePhrase(shot)
  const face = isTalking && lead === speaker ? withoutAvertedGestures(shot.expression) : shot.expression
  const small = speaker
    ? `Small, natural movement: ${speaker.name} faces the camera, the face clearly visible and well lit, breathing, blinking, small head movements and hand gestures with the words`
    : 'Small, natural movement, the face clearly visible'

  const sentences = [
    ...[
      labelled("Important — the director's note for this shot: ", options.userNote ?? ''),
      ...whoAndWhere(seen, hasStartImage),
      placements(seen),
      labelled(lead ? `${lead.name} is at ` : 'At ', position),
      labelled('Where things stand, unchanged: ', whereThingsStand(seen).join('; ')),
      labelled('Layout: ', options.layoutLine ?? ''),
    ].map(asSentence),
    shotStatesOf(seen),
    ...[
      back ? capitalised(back) : stillTrueIn(shot),
      offFrameOf(shot),
      labelled('Unchanged throughout: ', objectsInShot(seen).join('; '), ' — the same count, the same shape'),
      actionSentence(seen, isTalking, motionBoost),
      isFaceShot ? small : '',
      handsRules(shot, 'start', 'end'),
    ].map(asSentence),
    ...speechSentences(seen, isTalking, isHeard),
    ...[
      chained
        ? 'This continues the previous shot without a cut: the same people, clothes, place and light as the opening frame, the same camera move carried on; only what is described moves'
        : '',
      options.hasEndImage
        ? endsOnSentence(shot).replace('ENDS ON: ', 'The clip ends on the closing picture: ')
        : '',
      lead ? labelled(`${lead.name}'s face: `, face) : '',
    ].map(asSentence),
    isFaceShot
      ? steadyCameraSentence(shot, styleBible.camera)
      : cameraMoveSentence(cameraMoveFor(shot, styleBible.camera)),
    ...[PHYSICS_SENTENCE, lookSentence(styleBible, hasStartImage)].map(asSentence),
    isLtx ? soundtrackSentence(seen, isHeard) : '',
  ]
  const negative = joinPresent([
    ...ownNegatives(seen),
    `changing face, changing clothes, morphing, warping, flickering, text, subtitles, captions, lettering, watermark, ${isFaceShot ? 'frozen face' : 'static'}, still image, sliding feet, gliding, floating, teleporting, rubbery limbs, detached limbs, bodies passing through each other, passing through objects, duplicated person`,
    walkNegatives(seen),
    chained && 'cut, scene change, fade to black, new character, different face, different clothes',
    returnNegatives(seen),
    objectNegatives(seen),
    listenerPhrase(seen) && LISTENER_NEGATIVES,
    isLtx && storyboard.music?.present === false && 'music',
  ])
  return { prompt: joinPresent(sentences, ' '), negative, seed: clipSeed(seen, attempt) }
}
