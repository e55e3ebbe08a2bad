/*
 * Covers a thing in a stretch of film with ground gathered from other pictures of the same
 * stretch. The hole is followed first, which gives its outline and the movement of the scene for
 * each picture. A sample of those pictures is then read into one shared Ground, which is healed
 * before anything is drawn from it. At the end FFmpeg reads the source once more and lays over it
 * RGBA patches that are drawn here and piped in, one for each followed picture. The ground has the
 * coordinates of the picture where the hole was drawn, so places pass through backs on their way
 * to it.
 */
import { type Homography, homographyBetween, projected } from '@/common/geometry'
import type { Jobs } from '@/host/bridge'
import {
  factsOf,
  ffmpegOutput,
  lastingEncoder,
  lastingPictures,
  probe,
  readFrom,
  readTraits,
  soundArgs,
  streamsOf,
  wholePictures,
  writeWhole,
} from '@/host/media'
import type { MotionJob } from '../camera'
import { readPictures } from '../pictures'
import { awayFrom, type Box, boxAround, grown, joined } from './area'
import { Ground } from './ground'
import { heal } from './heal'
import { followHole, type SeenHole } from './hole'

/** Pictures that the ground is put together from. */
const LOOKED_AT = 24
/** The same colours go in and out, whatever the film calls them. */
const MATRIX = 'bt709'

/** From the picture to the one where the hole was drawn. */
function backOf(move: Homography, { width, height }: { width: number; height: number }): Homography {
  // The inverse is found by fitting: the moved corners are matched to the unmoved ones, which are
  // top left, top right, bottom left and bottom right.
  const corners = [0, 1, 2, 3].map((i) => ({ x: i % 2 ? width : 0, y: i > 1 ? height : 0 }))
  return (
    homographyBetween(
      corners.map((corner) => projected(move, corner)),
      corners,
    ) ?? move
  )
}

/** Writes a copy of a stretch in which something is gone: its place shows what lies behind and beside it. */
export async function fillHole(
  { output, hole, from, ...stretch }: Jobs['motion:fill']['input'],
  { signal, progress }: MotionJob,
): Promise<{ start: number; seconds: number }> {
  const { width, height, fps, pixelFormat } = factsOf(await probe(stretch.path))
  if (!width || !height || !fps) throw new Error('Die Datei enthält kein Bild, das sich untersuchen lässt.')
  const film = { width, height }
  // Fits the percent of one step into its part of the whole job: share(40, 60)(50) reports 50.
  const share = (from: number, to: number) => (percent: number) =>
    progress(Math.round(from + ((to - from) * percent) / 100))
  const followed = await followHole({ ...stretch, from, hole }, film, { signal, progress: share(0, 40) })
  const { seen, chosenAt, start } = followed
  // Grows with the film: 1920 pixels on the longer side give 12, and from 960 downwards it stays
  // at 6.
  const margin = Math.max(6, Math.round(Math.max(film.width, film.height) / 160))
  const backs = seen.map(({ scene }) => backOf(scene, film))

  // Takes in the holes of all pictures, each brought back to the drawn one, since a patch asks the
  // ground for places around every one of them.
  const behind = joined(
    seen.map(({ hole }, i) => boxAround(hole.map((point) => projected(backs[i]!, point)))),
  )
  const drawn = boxAround(seen[Math.min(chosenAt, seen.length - 1)]!.hole)
  // Space on each side for surroundings: with a margin of 12, a hole 100 pixels long gets 24 + 184
  // = 208. From a length of 285 the second part stays at 480.
  const room = (length: number) => 2 * margin + Math.min(1.6 * length + 24, 480)
  const ground = new Ground(grown(behind, room(drawn.right - drawn.left), room(drawn.bottom - drawn.top)))

  const seconds = seen.length / fps
  // Spreads the sample over the stretch: 100 pictures give a step of 4 and so 25 pictures, fewer
  // than 48 give a step of 1 and are all read.
  const step = Math.max(1, Math.floor(seen.length / LOOKED_AT))
  const reading = await readFrom(stretch.path, start, undefined, 0.5 / fps)
  // It takes the place of its source, with pixels of the same shape.
  const traits = { ...(await readTraits(stretch.path)), hasAlpha: false, isStretched: false }
  // Both readings begin with these filters, so that a picture's number means the same when the
  // ground is gathered and when it is laid over the film.
  const picture = [
    ...reading.picture,
    ...wholePictures({ fields: traits.fields }),
    ...lastingPictures(traits),
  ]
  const encoder = lastingEncoder(traits, pixelFormat)
  const source = [...reading.seek, '-i', stretch.path]
  let index = 0
  // The sum works as an "or", as select keeps a picture for any value but 0. With a step of 4 and
  // chosenAt 10 it keeps 0, 4, 8, 10, 12 and so on; looked must list the same numbers in the same
  // order.
  const wanted = `eq(mod(n,${step}),0)+eq(n,${chosenAt})`
  const looked = seen.flatMap((_, i) => (i % step === 0 || i === chosenAt ? [i] : []))
  await readPictures(
    [
      ...[...source, '-map', '0:V:0', '-frames:v', `${looked.length}`, '-fps_mode', 'passthrough', '-vf'],
      [...picture, `select='${wanted}'`, `scale=in_color_matrix=${MATRIX}`].join(),
    ],
    { ...film, format: 'rgb24' },
    (data) => {
      // Pictures arrive without their number, so only their order tells which one this is.
      const at = looked[index++]
      if (at === undefined) return
      const { scene, hole } = seen[at]!
      ground.take({ data, ...film }, { move: scene, hole, away: Math.abs(at - chosenAt), margin })
      share(40, 60)((100 * index) / looked.length)
    },
    signal,
  )
  // Must come after the last picture was taken and before the first patch is drawn.
  heal(ground)
  const { sound, microphones } = await streamsOf(stretch.path)
  const heard = sound ? soundArgs(microphones, reading.sound) : []
  const writing = { source, film, fps, picture, encoder, heard, seconds, seen, backs, ground, margin }
  await writeWhole(output, (partial) => write({ ...writing, partial }, signal, share(62, 100)))
  return { start, seconds }
}

interface Writing {
  partial: string
  /** What FFmpeg reads. */
  source: string[]
  film: { width: number; height: number }
  fps: number
  /** The filters that come first. */
  picture: string[]
  encoder: string[]
  /** What FFmpeg hears of it. */
  heard: string[]
  seconds: number
  seen: SeenHole[]
  /**
   * One for each entry of seen, at the same index.
   */
  backs: Homography[]
  ground: Ground
  margin: number
}

/**
 * The patch goes through yuva420p, where colour has half the size, so its place and its sides are
 * kept even: 101.4 becomes 100.
 */
const even = (value: number) => 2 * Math.floor(value / 2)

/** Lays the ground over the thing, picture by picture, softly at its edge. */
async function write(
  { partial, source, film, fps, picture, encoder, heard, seconds, seen, backs, ground, margin }: Writing,
  signal: AbortSignal,
  progress: (percent: number) => void,
) {
  // One rectangle around the holes of all pictures, because the patch has a fixed size and place
  // for the whole film.
  const whole = grown(joined(seen.map(({ hole }) => boxAround(hole))), margin + 2)
  const left = Math.max(0, even(whole.left))
  const top = Math.max(0, even(whole.top))
  // The 2 extra pixels make up for what rounding down takes from the right and the bottom.
  const size = {
    width: Math.max(2, even(Math.min(film.width, whole.right + 2) - left)),
    height: Math.max(2, even(Math.min(film.height, whole.bottom + 2) - top)),
  }
  const patch = Buffer.alloc(4 * size.width * size.height)
  const colour = new Float32Array(3)
  const draw = (i: number) => {
    // The buffer is used again for each picture. Without clearing, the last hole would still show;
    // alpha 0 lets the film through.
    patch.fill(0)
    const { hole } = seen[i]!
    const near: Box = grown(boxAround(hole), margin)
    const [fromX, toX] = [
      Math.max(0, Math.floor(near.left - left)),
      Math.min(size.width, near.right - left + 1),
    ]
    const [fromY, toY] = [
      Math.max(0, Math.floor(near.top - top)),
      Math.min(size.height, near.bottom - top + 1),
    ]
    for (let y = fromY; y < toY; y++)
      for (let x = fromX; x < toX; x++) {
        const place = { x: left + x, y: top + y }
        const away = awayFrom(hole, place.x, place.y)
        // A pixel too far from the hole, or one for which the ground has no colour, stays
        // transparent.
        if (away > margin || !ground.colourAt(projected(backs[i]!, place), colour)) continue
        const at = 4 * (y * size.width + x)
        for (let c = 0; c < 3; c++) patch[at + c] = Math.round(colour[c]!)
        // Opaque up to half the margin, then fading out: with a margin of 12, a distance of 6
        // gives 255, 9 gives 128 and 12 gives 0.
        patch[at + 3] = Math.round(255 * Math.min(1, (2 * (margin - away)) / margin))
      }
  }
  // Relies on the encoder's arguments holding -pix_fmt with its value right behind it.
  const pixels = encoder[encoder.indexOf('-pix_fmt') + 1]!
  // Timestamps start at 0 and the rate is fixed, so that picture i of the film meets patch i,
  // which FFmpeg times by the same rate.
  const overlay = [
    `[1:v]scale=out_color_matrix=${MATRIX}:out_range=tv,format=yuva420p[patch]`,
    `[0:V:0]${[...picture, 'setpts=PTS-STARTPTS', `fps=${fps}`, `format=${pixels}`].join()}[film]`,
    `[film][patch]overlay=${left}:${top}:format=auto:eof_action=repeat[out]`,
  ]
  await ffmpegOutput(
    [
      ...['-v', 'error', '-y', ...source],
      ...['-f', 'rawvideo', '-pix_fmt', 'rgba', '-video_size', `${size.width}x${size.height}`],
      ...['-framerate', `${fps}`, '-i', 'pipe:0', '-filter_complex', overlay.join(';')],
      ...['-map', '[out]', ...heard, '-t', seconds.toFixed(6)],
      ...[...encoder, '-c:a', 'aac', '-b:a', '256k', partial],
    ],
    {
      signal,
      onStart({ stdin }) {
        if (!stdin) return
        // Its end tells of a failure better than a broken pipe.
        stdin.on('error', () => {})
        let i = 0
        const feed = () => {
          // Draws only as fast as FFmpeg reads: when the pipe is full, feeding stops and goes on
          // from the same i at the next drain. An abort ends the loop as well, and the input is
          // closed.
          while (i < seen.length && !signal.aborted) {
            draw(i++)
            progress((100 * i) / seen.length)
            // A copy is sent, since the stream may still hold it while draw already overwrites the
            // patch.
            if (!stdin.write(Buffer.from(patch))) return void stdin.once('drain', feed)
          }
          stdin.end()
        }
        feed()
      },
    },
  )
}
