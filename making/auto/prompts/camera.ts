import { fnv1aHash32 } from '@/common/hash'
import { cameraPhrasesOf, type Shot } from '@/making/script'
import type { Seen } from './seen'

function defaultCameraMove({ travel, angle, viewpoint, framing }: Shot): string {
  if (travel === 'away') return 'follow from behind at walking pace'
  if (travel === 'toward') return 'lead from the front, backing away at walking pace'
  if (angle === 'overhead') return 'crane down into the scene'
  if (angle === 'low') return 'low-angle rise'
  if (angle === 'high') return 'pull back to reveal'
  if (viewpoint === 'pov') return 'point-of-view forward'
  if (framing === 'close' || framing === 'detail') return 'drift in towards the subject'
  if (framing === 'wide' || framing === 'full') return 'crane up to reveal the place'
  return 'push in slowly on the subject'
}

/** What the camera does; a shot that names only a kind of move always gets the same one. */
export function cameraMoveFor(shot: Shot, fallback: string): string {
  const phrases = cameraPhrasesOf(shot.camera)
  if (phrases.length > 0) return phrases[fnv1aHash32(`camera::${shot.id}`) % phrases.length]!
  return shot.camera.trim() || fallback || defaultCameraMove(shot)
}

/** The first word of a move, as it is told of a camera. */
const CAMERA_VERBS: Readonly<Record<string, string>> = {
  push: 'pushes',
  dolly: 'dollies',
  drift: 'drifts',
  move: 'moves',
  track: 'tracks',
  follow: 'follows',
  lead: 'leads',
  travel: 'travels',
  orbit: 'orbits',
  arc: 'arcs',
  circle: 'circles',
  'quarter-circle': 'quarter-circles',
  pan: 'pans',
  tilt: 'tilts',
  slide: 'slides',
  crane: 'cranes',
  pull: 'pulls',
  rise: 'rises',
  fly: 'flies',
  dive: 'dives',
  creep: 'creeps',
  glide: 'glides',
  sweep: 'sweeps',
  zoom: 'zooms',
}
const MOST_WORDS = 8

const MOVE_COMPLETES =
  ' The move is smooth and completes, then the camera stays on the final framing for the last second.'

/** Moves are planned as "dive with" or "crane down into". */
export const wholeMove = (move: string): string =>
  move
    .replace(/(?<=\s(?:into|over|through|reveal))$/i, ' the scene')
    .replace(/(?<=\s(?:with|around|towards?|alongside|behind|past|after))$/i, ' the subject')

export function cameraMoveSentence(move: string): string {
  const plain = move.replace(/[.\s]+$/, '').trim()
  if (!plain) return `The camera tracks alongside the subject as it moves.${MOVE_COMPLETES}`
  const [first = '', ...rest] = plain.split(/\s+/)
  const verb = CAMERA_VERBS[first.toLowerCase()]
  if (verb && rest.length < MOST_WORDS)
    return `The camera ${wholeMove([verb, ...rest].join(' '))}.${MOVE_COMPLETES}`
  if (/^point[- ]of[- ]view/i.test(plain))
    return `The camera moves forward as a point-of-view shot.${MOVE_COMPLETES}`
  return `Camera: ${plain}.`
}

/** Engines that are told in plain words keep a near face only with a quiet camera. */
export const holdsCamera = ({ speaker, lead, shot }: Seen): boolean =>
  speaker !== null || (lead !== null && (shot.framing === 'close' || shot.framing === 'detail'))

export const steadyCameraSentence = (shot: Shot, fallback: string): string =>
  /push|drift in|dolly in|creep|towards/i.test(cameraMoveFor(shot, fallback))
    ? 'The camera pushes in slowly and stays on the final framing.'
    : 'The camera stays with what it shows.'
