import { fnv1aHash32 } from '@/common/hash'
import { cameraClassOf, cameraPhrasesOf, isClose, isWide, type Shot, STILL_CAMERA } from '@/making/script'
import type { Seen } from './seen'

function defaultCameraMove(shot: Shot): string {
  const { travel, angle, viewpoint } = shot
  if (travel === 'away') return 'follow from behind at walking pace'
  if (travel === 'toward') return 'lead from the front, backing away at walking pace'
  if (angle === 'overhead') return 'crane down into the scene'
  if (angle === 'low') return 'low-angle rise'
  if (angle === 'high') return 'pull back to reveal'
  if (viewpoint === 'pov') return 'point-of-view forward'
  if (isClose(shot)) return 'drift in towards the subject'
  if (isWide(shot)) return 'crane up to reveal the place'
  return 'push in slowly on the subject'
}

/** What the camera does; a shot that names only a kind of move always gets the same one. */
function cameraMoveFor({ shot, storyboard }: Seen): string {
  const phrases = cameraPhrasesOf(shot.camera)
  if (phrases.length > 0) return phrases[fnv1aHash32(`camera::${shot.id}`) % phrases.length]!
  return shot.camera.trim() || storyboard.styleBible.camera || defaultCameraMove(shot)
}

/** First words of moves that can be told of a camera. */
const CAMERA_VERBS =
  /^(?:push|dolly|drift|move|track|follow|lead|travel|orbit|arc|(?:quarter-)?circle|pan|tilt|slide|crane|pull|rise|fly|dive|creep|glide|sweep|zoom)$/i
/** It pushes, dollies and drifts. */
const ofCamera = (verb: string) => `${verb.replace(/sh$/, 'she').replace(/y$/, 'ie')}s`
const MOST_WORDS = 8

/** Moves are planned as "dive with" or "crane down into"; whose view a picture is, its framing says. */
const wholeMove = (move: string): string =>
  move
    .replace(/^point[- ]of[- ]view(?: forward)?/i, 'move forward')
    .replace(/(?<=\s(?:into|over|through|reveal))$/i, ' the scene')
    .replace(/(?<=\s(?:with|around|towards?|alongside|behind|past|after))$/i, ' the subject')

/** The move of a shot, for orders line by line; null where the camera holds still. */
export function cameraMove(seen: Seen): string | null {
  const move = wholeMove(cameraMoveFor(seen).replace(/[.\s]+$/, ''))
  return move === STILL_CAMERA ? null : move
}

/** The next clip of a long line goes on with its move. */
const isCarriedOn = ({ shot, scene }: Seen) =>
  scene?.shots.some(({ partOf, continuity }) => partOf && continuity.chainFromShotId === shot.id) ?? false

export const moveEnd = (seen: Seen): string =>
  isCarriedOn(seen)
    ? 'is smooth, and still under way in the last frame, as is all that happens'
    : 'is smooth and completes, then the camera stays on the final framing for the last second'

/** A hand that holds it may shake all the same. */
export const NO_MOVE = 'The camera makes no move: it stays where it is.'

function cameraMoveSentence(seen: Seen): string {
  const move = cameraMove(seen)
  if (!move) return NO_MOVE
  const end = ` The move ${moveEnd(seen)}.`
  const [first = '', ...rest] = move.split(/\s+/)
  if (CAMERA_VERBS.test(first) && rest.length < MOST_WORDS)
    return `The camera ${[ofCamera(first.toLowerCase()), ...rest].join(' ')}.${end}`
  return `Camera: ${move}.`
}

/** Engines that are told in plain words keep a near face only with a quiet camera. */
export const holdsCamera = ({ speaker, lead, shot }: Seen): boolean =>
  speaker !== null || (lead !== null && isClose(shot))

export function cameraSentence(seen: Seen): string {
  if (!holdsCamera(seen)) return cameraMoveSentence(seen)
  return cameraClassOf(cameraMoveFor(seen)) === 'push'
    ? 'The camera pushes in slowly and stays on the final framing.'
    : 'The camera stays with what it shows.'
}
