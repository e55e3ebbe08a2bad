// What bench/equal.mjs makes films of, and the frames that it looks at in each of their parts.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { LOOKS } from './looks.mjs'
import { ffmpeg, HD_TAGS, mediaOf, SCENE_SECONDS, sceneFootage, sceneTracks } from './scene.mjs'
import { USES } from './uses.mjs'

const frameOf = (width, height) => ({
  canvasWidth: width,
  canvasHeight: height,
  fps: 30,
  canvasSettings: { width, height, fps: 30, aspectRatio: '16:9', backgroundColor: '#000000' },
})

/** The first and the last one, the title, the small picture and the crossfade, and the frames beside their edges. */
const SCENE_FRAMES = [0, 59, 60, 90, 299, 315, 330, 359, 420, 450, 539]

/** Of each second. */
const USE_FRAMES = [0, 11, 15, 29]

/** Moving pictures and photos of each kind, by their names. */
function usesMedia(folder) {
  const medium = (id, source, { width = 1280, height = 720, fps = 30, still = false, filters = 'null' }) => {
    const path = join(folder, `${id}.${still ? 'png' : 'mp4'}`)
    const input = ['-f', 'lavfi', '-i', `${source}s=${width}x${height}:r=${fps},${filters}`]
    const film = ['-t', '3', '-vf', 'scale=out_color_matrix=bt709,format=yuv420p', ...HD_TAGS, '-crf', '18']
    if (!existsSync(path)) ffmpeg(...input, ...(still ? ['-frames:v', '1'] : film), path)
    const url = `local-media://${encodeURIComponent(path)}`
    const type = still ? 'image' : 'video'
    return { id, name: id, type, path, url, width, height, ...(!still && { fps, duration: 3 }) }
  }
  const soft = 'gblur=sigma=2,eq=saturation=0.6'
  const third = medium('third', 'testsrc2=', { filters: soft })
  const reversed = join(folder, 'reversed.mp4')
  if (!existsSync(reversed)) ffmpeg('-i', third.path, '-vf', 'reverse', ...HD_TAGS, '-crf', '18', reversed)
  return [
    medium('first', 'testsrc2=', { filters: soft }),
    medium('second', 'mandelbrot=', { filters: soft }),
    { ...third, reversedMediaPath: reversed },
    medium('fourth', 'testsrc2=', { fps: 25, filters: soft }),
    medium('upright', 'testsrc2=', { width: 720, height: 1280, filters: soft }),
    medium('green', 'color=c=0x0ad020:', { filters: 'drawbox=400:200:300:400:0xc08060:fill' }),
    medium('photo', 'mandelbrot=', { width: 2400, height: 1600, still: true }),
    medium('logo', 'color=c=black:', {
      width: 600,
      height: 400,
      still: true,
      filters: "format=rgba,geq=r=230:g=120:b=20:a='clip(900-5*hypot(X-300,Y-200),0,255)'",
    }),
  ]
}

/** All uses, a second each: the clips of one lie on as many tracks. */
function usesFilm(folder, names) {
  const media = usesMedia(folder)
  const layers = [[], [], [], []]
  for (const [start, name] of names.entries())
    for (const [i, { isLook, cut, ...clip }] of USES[name].entries()) {
      const whole = { id: `${name} ${i}`, title: name, start, duration: 1 }
      if (cut) {
        const [one, two] = ['first', 'second'].map((mediaId, half) => ({
          ...whole,
          id: `${name} ${half}`,
          type: 'video',
          mediaId,
          start: start + half / 2,
          duration: 0.5,
          inPoint: 1,
          outPoint: 1.5,
        }))
        layers[0].push(one, { ...two, transitionIn: cut })
        continue
      }
      const { reversedMediaPath } = media.find(({ id }) => id === clip.mediaId) ?? {}
      layers[isLook ? 3 : i].push({
        ...whole,
        ...(clip.type === 'video' && { inPoint: 0, outPoint: 1 }),
        ...clip,
        ...(reversedMediaPath && { reversedMediaPath }),
      })
    }
  const tracks = layers.map((clips, i) => ({
    id: `t${i}`,
    name: `t${i}`,
    type: i === 3 ? 'overlay' : 'video',
    clips,
  }))
  return {
    state: { ...frameOf(1280, 720), media, tracks: tracks.toReversed(), projectDuration: names.length },
    parts: Object.fromEntries(names.map((name, i) => [name, USE_FRAMES.map((frame) => 30 * i + frame)])),
  }
}

export function createFilms(folder, wanted) {
  const isWanted = (name) => !wanted || wanted.includes(name)
  const films = {}
  const looks = Object.keys(LOOKS).filter(isWanted)
  const media = looks.length > 0 ? mediaOf(sceneFootage(folder)) : []
  for (const name of looks) {
    const tracks = sceneTracks(LOOKS[name])
    const state = { ...frameOf(1920, 1080), media, tracks, projectDuration: SCENE_SECONDS }
    films[name] = { state, parts: { [name]: SCENE_FRAMES } }
  }
  const uses = Object.keys(USES).filter((name) => isWanted('uses') || isWanted(name))
  if (uses.length > 0) films.uses = usesFilm(folder, uses)
  return films
}
