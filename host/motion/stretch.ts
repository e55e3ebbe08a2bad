import type { SourceStretch } from '@/common/timeline'
import { factsOf, probe, readFrom } from '@/host/media'

export type { SourceStretch as Stretch }

const WIDEST = 960
export const even = (length: number) => Math.max(2, 2 * Math.round(length / 2))

/** Whole pictures of a film, small enough to be looked at quickly; `longest` is the most that a side of them has. */
export async function openStretch({ path, start, end }: SourceStretch, longest?: number) {
  const { width, height, fps, isVFR } = factsOf(await probe(path))
  if (!width || !height || !fps) throw new Error('Die Datei enthält kein Bild, das sich untersuchen lässt.')
  const frame = Math.max(0, Math.floor(start * fps + 0.001))
  const count = Math.max(1, Math.ceil(end * fps - 0.001) - frame)
  const scale = Math.min(1, longest ? longest / Math.max(width, height) : WIDEST / width)
  const small = { width: even(width * scale), height: even(height * scale) }
  const { seek, picture } = await readFrom(path, frame / fps, undefined, 0.5 / fps)
  return {
    fps,
    /** Source seconds of the first picture. */
    first: frame / fps,
    width,
    height,
    /** The size in which it is looked at. */
    small,
    /** What reads the pictures of the stretch, up to the filters. */
    input: [...seek, '-i', path, '-map', '0:V:0', '-frames:v', `${count}`],
    filter: [
      ...picture,
      // FFmpeg shows a first picture twice that comes half a picture late.
      'setpts=PTS-STARTPTS',
      ...(isVFR ? [`fps=${fps}`] : []),
      `scale=${small.width}:${small.height}:flags=bilinear`,
    ].join(),
    seconds: count / fps,
  }
}
