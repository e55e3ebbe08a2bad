// The film that benchmarks make: two clips with a crossfade, a small picture in the corner, a title, sound.
import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'

export const ffmpeg = (...args) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args])

const HD = 'scale=out_color_matrix=bt709,format=yuv420p'
export const HD_TAGS = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709']

/** Moving pictures with the grain of a camera, so that they are as hard to decode and encode as real ones. */
function footage(path, picture, tone) {
  if (existsSync(path)) return path
  const pictures = ['-f', 'lavfi', '-i', `${picture},noise=alls=6:allf=t,${HD}`]
  const sound = ['-f', 'lavfi', '-i', `sine=f=${tone}`]
  const encode = ['-preset', 'veryfast', '-crf', '20', '-g', '60', '-b:a', '160k']
  ffmpeg(...pictures, ...sound, '-t', '14', ...HD_TAGS, ...encode, path)
  return path
}

/** Two films of 14 s. */
export function sceneFootage(folder) {
  const size = 's=1920x1080:r=30'
  return [
    footage(join(folder, 'first.mp4'), `testsrc2=${size}`, 440),
    footage(join(folder, 'second.mp4'), `mandelbrot=${size}:maxiter=60:start_scale=1:end_scale=0.2`, 660),
  ]
}

export const mediaOf = (paths) =>
  paths.map((path, i) => ({
    id: `m${i}`,
    name: `m${i}`,
    type: 'video',
    path,
    url: `local-media://${encodeURIComponent(path)}`,
    fps: 30,
    duration: 14,
    width: 1920,
    height: 1080,
    hasAudio: true,
  }))

const dissolve = { type: 'dissolve', duration: 2 }
const row = (id, clips) => ({ id, name: id, type: 'video', clips })
const scene = (i) => [
  row('title', [
    {
      id: `title${i}`,
      type: 'text',
      start: 2,
      duration: 12,
      props: { text: 'Sommer am See', fontSize: 96, color: '#ffffff', posY: 340 },
    },
  ]),
  row('corner', [
    {
      id: `corner${i}`,
      type: 'video',
      mediaId: 'm1',
      start: 3,
      duration: 12,
      audio: { muted: true },
      props: { scale: 25, posX: 660, posY: -370 },
    },
  ]),
  row('main', [
    { id: `one${i}`, type: 'video', mediaId: 'm0', start: 0, duration: 10 },
    { id: `two${i}`, type: 'video', mediaId: 'm1', start: 10, duration: 8, transitionIn: dissolve },
  ]),
]
export const SCENE_SECONDS = 18

/** The film so many times in a row, its two large clips with one of the looks. */
export function sceneTracks({ clip, captions = [] }, times = 1) {
  const scenes = Array.from({ length: times }, (_, i) =>
    scene(i).map((track) =>
      track.clips.map((own) => ({
        ...own,
        start: own.start + i * SCENE_SECONDS,
        ...(track.id === 'main' && clip),
      })),
    ),
  )
  return [
    ...(captions.length ? [{ id: 'captions', name: 'captions', type: 'text', clips: captions }] : []),
    ...scene(0).map((track, t) => ({ ...track, clips: scenes.flatMap((tracks) => tracks[t]) })),
  ]
}
