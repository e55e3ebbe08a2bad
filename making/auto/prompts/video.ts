import type { Shot, Storyboard } from '@/making/script'
import { shotStatesOf } from './bodies'
import { cameraMove, moveEnd, NO_MOVE } from './camera'
import {
  actionNow,
  actionOf,
  arrivalSentence,
  directionOf,
  endsOnSentence,
  returnToPlacePhrase,
} from './carryOver'
import { staying } from './changes'
import { type CompiledShotPrompt, clipSeed } from './compiled'
import { keptSentence } from './kept'
import {
  clothesNegatives,
  LISTENER_NEGATIVES,
  lastingNegatives,
  motionNegatives,
  ownNegatives,
  SILENT_NEGATIVES,
  WRITING_NEGATIVES,
  walkNegatives,
} from './negatives'
import { inFrame, whoseExpression } from './people'
import { hasBodies, PHYSICS_PARAGRAPH } from './physics'
import { placements, whereThingsStand } from './placement'
import { buildPlainVideoPrompt, type PlainVideoOptions } from './plainVideo'
import { readShot, type Seen } from './seen'
import { audioLine, lineSentence, listenerPhrase, makesSound, speaksInClip } from './speech'
import { buildStillPrompt, MOVEMENT_REQUIRED, noteLine } from './still'
import { handsRules, objectsInShot } from './things'
import { joinPresent, labelled } from './words'

export interface VideoPromptOptions extends PlainVideoOptions {
  previousShot?: Shot | null
}

/** What was seen right before a cut: whoever walked there, and is seen again, goes on walking. */
function momentBeforeCut({ scene, shot, subjects }: Seen): string {
  const shots = scene?.shots ?? []
  const before = shots[shots.findIndex(({ id }) => id === shot.id) - 1]
  const isElsewhere = shot.continuity.joinReason === 'place'
  if (!before || isElsewhere || !subjects.some(({ id }) => before.entityIds.includes(id))) return ''
  const moment = joinPresent(
    [actionOf(before).trim(), labelled('it ended so: ', before.continuity.lastFrameHint.trim())],
    '; ',
  )
  return labelled(
    'THE MOMENT BEFORE THIS CUT (same scene, same time): ',
    moment,
    ". Everyone is where that moment left them; whoever was moving keeps moving the same way, at the same speed, unless this shot's action says they stop. Nothing resets.",
  )
}

const GOES_ON =
  'CONTINUITY: this shot continues the previous one without a cut. Keep the identity, clothing, place, lighting and lens of the opening frame.'
const STANDS_ALONE =
  'CONTINUITY: one continuous shot. Keep the identity, clothing, place, lighting and lens of the opening frame while it moves. Natural physical motion with believable weight.'

/** Moves a given picture, told line by line. */
function structuredPrompt(seen: Seen, options: VideoPromptOptions): CompiledShotPrompt {
  const { engine = {}, chained, motionBoost, attempt = 0, hasEndImage } = options
  const { shot, line, speaker } = seen
  const inClip = speaksInClip(shot, engine)
  const listeners = line?.text ? listenerPhrase(seen) : ''
  const back = returnToPlacePhrase(seen)
  const move = cameraMove(seen)
  const lines = [
    'The supplied image is the opening frame of this shot. Animate it.',
    noteLine(options.userNote),
    // Some services read no more than the first thousand letters.
    `SUBJECT ACTION: ${joinPresent([actionNow(shot), directionOf(shot)])}`,
    labelled('CONTINUITY: ', shotStatesOf(seen)),
    lineSentence(seen, { inClip, wordsNeeded: Boolean(shot.wantsDialogue && engine.nativeAudio) }),
    labelled('IN THIS SHOT: ', inFrame(seen), '.'),
    labelled('WHAT IS SHOWN: ', keptSentence(seen.kept), '.'),
    chained ? '' : labelled('POSITIONS: ', placements(seen).join('; '), '.'),
    labelled('WHERE THINGS STAND (keep them there): ', whereThingsStand(seen).join('; '), '.'),
    labelled('LISTENING: ', listeners, '.'),
    labelled(
      'OBJECTS, changed only by what happens to them: ',
      objectsInShot(seen, { isDescribed: true }).join('; '),
      '.',
    ),
    labelled('SHOWS: ', shot.proves),
    seen.showsFace ? labelled(`EXPRESSION: ${whoseExpression(seen)}`, shot.expression, '.') : '',
    labelled('HANDS: ', handsRules(shot, 'start', 'end'), '.'),
    labelled('SECONDARY MOTION: ', shot.secondaryMotion),
    back
      ? `BACK IN THE SAME PLACE: ${back}.`
      : labelled('STILL TRUE, as far as it is seen: ', seen.changed, '.'),
    move ? `CAMERA: ${move} — one decisive move, which ${moveEnd(seen)}.` : `CAMERA: ${NO_MOVE}`,
    chained && shot.partOf ? 'The camera carries on the movement that the opening frame was taken from.' : '',
    `TIMING: ${shot.pace || 'natural'}. The subject travels or acts so that the frame is visibly different by the last frame — a changed position, an opened thing, a result on screen.`,
    hasBodies(seen) ? PHYSICS_PARAGRAPH : '',
    motionBoost && !speaker ? MOVEMENT_REQUIRED : '',
    staying(chained ? GOES_ON : STANDS_ALONE, shot),
    chained ? labelled('WHO COMES IN: ', arrivalSentence(seen), '.') : '',
    chained ? '' : momentBeforeCut(seen),
    hasEndImage ? endsOnSentence(shot) : '',
    makesSound(engine) ? audioLine(seen) : '',
  ]
  const negative = joinPresent([
    ...ownNegatives(seen),
    clothesNegatives(seen),
    `changing face, another place, morphing, warping, unstable exposure, ${WRITING_NEGATIVES}, ${motionNegatives(seen)}`,
    inClip && seen.speaker !== null && SILENT_NEGATIVES,
    move && 'static',
    'still image, frozen, no motion, barely moving, subtle movement',
    walkNegatives(seen),
    lastingNegatives(seen, chained),
    listeners && LISTENER_NEGATIVES,
  ])
  return { prompt: joinPresent(lines, '\n'), negative, seed: clipSeed(seen, attempt) }
}

/** What an engine is told for one take of a shot, in the form that it follows best. */
export function buildVideoPrompt(
  shot: Shot,
  storyboard: Storyboard,
  options: VideoPromptOptions,
): CompiledShotPrompt {
  if (options.engine?.local) return buildPlainVideoPrompt(shot, storyboard, options)
  if (options.hasStartImage) return structuredPrompt(readShot(shot, storyboard), options)
  return buildStillPrompt(shot, storyboard, options)
}
