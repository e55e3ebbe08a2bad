// What bench/equal.mjs makes films of, each with the frames that it looks at.
import { LOOKS } from './looks.mjs'
import { mediaOf, SCENE_SECONDS, sceneFootage, sceneTracks } from './scene.mjs'

const HD = {
  canvasWidth: 1920,
  canvasHeight: 1080,
  fps: 30,
  canvasSettings: { width: 1920, height: 1080, fps: 30, aspectRatio: '16:9', backgroundColor: '#000000' },
}

/** The first and the last one, the title, the small picture and the crossfade, and the frames beside their edges. */
const SCENE_FRAMES = [0, 59, 60, 89, 90, 200, 269, 270, 285, 300, 315, 329, 330, 419, 420, 449, 450, 539]

export function createFilms(folder, wanted) {
  const media = mediaOf(sceneFootage(folder))
  const looks = Object.entries(LOOKS).map(([name, look]) => [
    name,
    {
      state: { ...HD, media, tracks: sceneTracks(look), projectDuration: SCENE_SECONDS },
      frames: SCENE_FRAMES,
    },
  ])
  return Object.fromEntries(looks.filter(([name]) => !wanted || wanted.includes(name)))
}
