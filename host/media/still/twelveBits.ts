import { pictureOf } from '../footage'
import { probe } from '../probe'
import { pictureInput } from '../run/input'
import { runFfmpeg } from '../run/programs'

const isDeep = (path: string) =>
  probe(path).then(
    (probed) => /^(gray|rgb48|rgba64)(1[0-6])?[bl]e$/.test(pictureOf(probed)?.pix_fmt ?? ''),
    () => false,
  )

/** Levels from a share of white on become those from black on, up to another share. */
const levels = (from: number, to: number) =>
  `colorlevels=${['r', 'g', 'b'].map((name) => `${name}imin=${from}:${name}imax=${to}`).join(':')}`

/** Of 16 bits; what is brighter than the whitest of 12. */
const WHITEST = 1 / 16

/** What makes a picture seen whose camera has written 12 bits into 16: its white is nearly black there. */
export async function twelveBitsAsSeen(path: string): Promise<string[]> {
  if (!(await isDeep(path))) return []
  const above = ['-vf', levels(WHITEST, 2 * WHITEST), '-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgb24']
  const { code, stdout } = await runFfmpeg(['-v', 'error', ...pictureInput(path), ...above, '-'])
  return code === 0 && stdout.every((level) => level === 0) ? [levels(0, WHITEST)] : []
}
