import { anchorWithPosition, type Entity, placeAnchors, type Shot, type Storyboard } from '@/making/script'
import { shotStateOf } from './bodies'
import { cameraMoveFor } from './camera'
import { placeContinuityLines, travelEndPhrase } from './carryOver'
import { type CompiledShotPrompt, shotSeed } from './compiled'
import { framingSentence } from './framing'
import { styleText, styleTextWithoutGrade } from './look'
import {
  CUT_NEGATIVES,
  extraPersonNegatives,
  objectNegatives,
  ownNegatives,
  returnNegatives,
  SILENT_NEGATIVES,
} from './negatives'
import { peopleCountLine, withoutCrowds } from './people'
import { NEAR_PHRASE, placementLine, shotPositionPhrase, whereThingsStand } from './placement'
import { readShot, type Seen } from './seen'
import { audioLine, type EngineFacts, lineSentence, listenerPhrase, makesSound, speaksInClip } from './speech'
import { handsRules, objectsInShot } from './things'
import { capitalised, joinPresent, labelled } from './words'

export interface StillOptions {
  /** The one that makes the clip. */
  engine?: EngineFacts
  /** The shot goes on without a cut from this one. */
  chained?: boolean
  previousShot?: Shot | null
  /** Pictures that go along; "style" gives only the look. */
  references?: readonly { role?: string }[]
  /** The take before barely moved. */
  motionBoost?: boolean
  attempt?: number
  /** The picture that the clip ends on. */
  closing?: boolean
  /** No clip is made from these words. */
  isStill?: boolean
  /** What the user wants to be different in this shot. */
  userNote?: string
}

export const noteLine = (userNote = ''): string =>
  labelled("IMPORTANT — the director's note for this shot: ", userNote, '.')

export const MOVEMENT_REQUIRED =
  'MOVEMENT IS REQUIRED: the previous take of this shot barely moved. Make the action large and unmistakable, keep the camera moving the whole time, and do not hold a still frame.'

function closingLines(shot: Shot): string[] {
  const { camera, continuity, action } = shot
  const end = continuity.lastFrameHint.trim() || `the end of: ${action}`
  const move = camera.trim()
  const travelled = travelEndPhrase(shot)
  const where = travelled
    ? `${capitalised(travelled)} — a few seconds of walking further along the same line.`
    : 'Everyone stands where a few seconds of this action carry them — a step or two, never across the room.'
  return [
    `SHOT, ITS LAST MOMENT: ${end}${labelled('. after the camera has ', move)}`,
    `This is the picture the shot ENDS on — the same people, clothes, objects, room and light as its opening picture (attached), a few seconds later: the action has happened, nothing else has changed. The camera has NOT moved${move && ` except for its "${move}", and only a little`}: the same viewpoint, the same framing, the same lens. ${where} Nothing appears, vanishes or changes shape.`,
  ]
}

const subjectLine = ({ name, descriptor, real, wardrobe, gear, must }: Entity): string =>
  joinPresent(
    [
      `${name}: ${descriptor}.`,
      real && `This is the real ${name}, drawn exactly as they look in reality.`,
      labelled('Wearing: ', wardrobe, '.'),
      labelled('Carrying: ', gear, '.'),
      labelled('Always: ', must.join('; '), '.'),
    ],
    ' ',
  )

function settingLine(place: Entity): string {
  const anchors = placeAnchors(place).map((anchor) => anchorWithPosition(anchor))
  return joinPresent(
    [
      `${place.name}: ${withoutCrowds(place.descriptor) || place.name}.`,
      labelled('', anchors.join('; '), '.'),
      labelled('Light: ', place.lighting),
    ],
    ' ',
  )
}

/** What everything looks like: attached pictures know it best. */
function lookLines(
  { subjects, place, storyboard }: Seen,
  references: readonly { role?: string }[],
): string[] {
  const style = storyboard.styleBible
  const hasStylePicture = references.some(({ role }) => role === 'style')
  if (references.some(({ role }) => role !== 'style')) {
    const light = place?.lighting
      ? `unchanged — ${place.lighting}`
      : 'the established light of the attached location, same direction, colour and quality.'
    const look = labelled(': ', styleTextWithoutGrade(style))
    return [
      'The attached pictures are the source of truth for identity, clothing, the place and the light. Reproduce them exactly and change nothing about how anything looks.',
      `LIGHTING: ${light}`,
      hasStylePicture
        ? `STYLE: the same look as the reference pictures (the ones marked STYLE ONLY) — the same light, colours, lens and grain as every other picture of this film${look}.`
        : '',
    ]
  }
  const styleLabel = hasStylePicture ? 'STYLE (the same look as the reference pictures): ' : 'STYLE: '
  return [
    labelled('SUBJECTS: ', subjects.map(subjectLine).join(' ')),
    place ? `SETTING: ${settingLine(place)}` : '',
    labelled(styleLabel, styleText(style)),
  ]
}

function chainLine({ continuity }: Shot, previousShot?: Shot | null): string {
  const opening = previousShot?.continuity.lastFrameHint || continuity.firstFrameHint
  return joinPresent(
    [
      'This shot continues the previous shot without a cut.',
      labelled('The opening frame is: ', opening, '.'),
      'Continue the same camera movement at the same speed and keep lighting, lens and framing identical.',
    ],
    ' ',
  )
}

/** The first or the last picture of a shot, or a whole clip that is made from words alone. */
export function buildStillPrompt(
  planned: Shot,
  storyboard: Storyboard,
  options: StillOptions = {},
): CompiledShotPrompt {
  const { engine = {}, chained = false, attempt = 0, closing = false, isStill = false } = options
  const seen = readShot(planned, storyboard)
  const { shot, subjects, lead, line } = seen
  const hasWords = Boolean(line?.text.trim())
  const inClip = speaksInClip(shot, engine)
  const position = shotPositionPhrase(seen)
  const lines = [
    noteLine(options.userNote),
    ...(closing ? closingLines(shot) : [`SHOT: ${joinPresent([shot.action, shot.camera], '. ')}`]),
    labelled(
      'RIGHT NOW (from the shots before — exactly so): ',
      shotStateOf(seen, closing ? 'end' : 'start'),
    ),
    labelled('FRAMING: ', framingSentence(shot)),
    lineSentence(seen, {
      inClip,
      isStill,
      wordsNeeded: !isStill && Boolean(shot.wantsDialogue && engine.nativeAudio),
    }),
    labelled('LISTENING: ', hasWords ? listenerPhrase(seen) : '', '.'),
    labelled(
      'OBJECTS, exactly as they are: ',
      objectsInShot(seen).join('; '),
      ' — the same count, the same shape.',
    ),
    labelled('HANDS: ', handsRules(shot, 'end', closing ? 'end' : 'start'), '.'),
    labelled('SHOWS: ', shot.proves),
    lead ? labelled(`EXPRESSION (${lead.name}'s face): `, shot.expression, '.') : '',
    peopleCountLine(subjects),
    ...lookLines(seen, options.references ?? []),
    placementLine(seen),
    labelled(lead ? `POSITION: ${lead.name} is at ` : 'POSITION: ', position, '.'),
    labelled('WHERE THINGS STAND (keep them there): ', whereThingsStand(seen).join('; '), '.'),
    // Pictures that go along show which way everybody moves.
    ...placeContinuityLines(shot, { hasDirection: !isStill || (!closing && !options.references?.length) }),
    `CAMERA: ${cameraMoveFor(shot, storyboard.styleBible.camera)}`,
    labelled('MOTION STYLE: ', engine.promptHints?.motion ?? ''),
    options.motionBoost ? MOVEMENT_REQUIRED : '',
    chained ? `CONTINUITY: ${chainLine(shot, options.previousShot)}` : '',
    makesSound(engine) ? audioLine(seen) : '',
  ]
  let prompt = joinPresent(lines, '\n')
  // A whole figure is never large in the frame.
  if (isStill && (shot.framing === 'wide' || shot.framing === 'full'))
    prompt = prompt.replace(new RegExp(`(?:, *)?${NEAR_PHRASE}`, 'g'), '')
  const negative = joinPresent([
    ...ownNegatives(seen),
    chained && CUT_NEGATIVES,
    returnNegatives(seen),
    objectNegatives(seen),
    hasWords && 'text, subtitles, captions, lettering, watermark',
    extraPersonNegatives(seen),
    options.motionBoost && 'static, still image, frozen, no motion',
    inClip && seen.speaker !== null && SILENT_NEGATIVES,
  ])
  const suffix = (attempt > 0 ? `#${attempt}` : '') + (closing ? '#closing' : '')
  return { prompt, negative, seed: shotSeed(storyboard.id, shot.entityIds, suffix) }
}
