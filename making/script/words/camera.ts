type CameraClass = 'reveal' | 'track' | 'push' | 'arc' | 'pov' | 'lateral'

/** Phrases are offered to the model, keys give the move away in a free text, also inside of a word. */
const move = (phrases: string, keys: string, seconds: number) => ({
  phrases: phrases.split(', '),
  keys: keys.split(', '),
  seconds,
})

/** Kinds of camera moves; in doubt the first one wins. */
const CAMERA_MOVES: Readonly<Record<CameraClass, ReturnType<typeof move>>> = {
  reveal: move(
    'crane up to reveal, pull back to reveal, rise over, crane down into',
    'reveal, crane, rise over, pull back, pull out, zoom out, widen',
    3.5,
  ),
  track: move(
    'track alongside, follow from behind, lead from the front, travel with',
    'track, follow, lead, travel, alongside, dolly along, move with',
    3.5,
  ),
  push: move(
    'push in, dolly in, drift in towards, move in close',
    'push, dolly in, drift in, move in, zoom in, close in, approach',
    3,
  ),
  arc: move(
    'orbit, arc around, circle around, quarter-circle around',
    'orbit, arc, circle, around, revolve',
    4,
  ),
  pov: move(
    'point-of-view forward, low-angle rise, fly through, dive with',
    'pov, point-of-view, point of view, low-angle, low angle, fly, dive with, first-person',
    3.5,
  ),
  lateral: move(
    'pan across, tilt up, tilt down, slide sideways',
    'pan, tilt, slide, sideways, lateral, sweep across',
    3,
  ),
}

const CAMERA_CLASSES = Object.keys(CAMERA_MOVES) as CameraClass[]

export function cameraClassOf(camera?: string | null): CameraClass | null {
  const text = (camera ?? '').toLowerCase()
  return CAMERA_CLASSES.find((name) => CAMERA_MOVES[name].keys.some((key) => text.includes(key))) ?? null
}

/** The phrases of a kind of move that a text names by its own word, such as "push". */
export function cameraPhrasesOf(name: string): readonly string[] {
  const kind = name.toLowerCase().replace(/[\s-]+/g, '') as CameraClass
  return CAMERA_CLASSES.includes(kind) ? CAMERA_MOVES[kind].phrases : []
}

/** A move of another kind, for a picture that has to differ or to try again. */
export function nextCameraMove(camera?: string | null, step = 1): string {
  const at = CAMERA_CLASSES.indexOf(cameraClassOf(camera) as CameraClass)
  const next = CAMERA_CLASSES[(at + Math.max(1, step)) % CAMERA_CLASSES.length]!
  return CAMERA_MOVES[next].phrases[0]!
}

export const cameraMovesText = (): string =>
  CAMERA_CLASSES.map((name) => `${name}: ${CAMERA_MOVES[name].phrases.join(' / ')}`).join('; ')

/** In place of a move that the film has no time for. */
export const STILL_CAMERA = 'hold still'

/** A move ends with the camera at rest. */
export const CAMERA_RESTS_S = 1

/** The shortest clip that shows the move and rests at its end; 0 without a move. */
export function cameraMinSeconds(camera?: string | null): number {
  const name = cameraClassOf(camera)
  return name ? CAMERA_MOVES[name].seconds + CAMERA_RESTS_S : 0
}
