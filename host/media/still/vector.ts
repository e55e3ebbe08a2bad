import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { runFfmpeg } from '../run/programs'
import { inTempFolder } from '../run/temp'

const ROOT = /<svg\b[^>]*>/i
const SIZE = /\s(?:width|height)\s*=\s*(?:"[^"]*"|'[^']*')/gi

const rootOf = (text: string) => ROOT.exec(text)?.[0] ?? ''

/** Whether a drawing says neither how large it is nor which part of its plane it shows: each program then guesses. */
export async function lacksSize(path: string): Promise<boolean> {
  const root = rootOf(await readFile(path, 'utf8').catch(() => ''))
  const sizes = (root.match(SIZE) ?? []).filter((size) => !size.includes('%'))
  return root !== '' && !/\sviewBox\s*=/i.test(root) && sizes.length < 2
}

const showing = (text: string, box: readonly [x: number, y: number, width: number, height: number]) =>
  text.replace(ROOT, (root) =>
    root
      .replace(SIZE, '')
      .replace(/^<svg/i, `$& width="${box[2]}" height="${box[3]}" viewBox="${box.join(' ')}"`),
  )

/** As far as browsers look: to the right of the plane's middle and below it. */
const PLANE = 4096

/** The drawing with the size of all that is drawn in it; as it is where that has no end. */
export async function withOwnSize(path: string): Promise<string> {
  const text = await readFile(path, 'utf8')
  return inTempFolder('plane', async (folder) => {
    const plane = join(folder, 'plane.svg')
    await writeFile(plane, showing(text, [0, 0, PLANE, PLANE]))
    const { stderr } = await runFfmpeg(['-i', plane, '-vf', 'alphaextract,bbox', '-f', 'null', '-'])
    const [, x, y, w, h] = (/x1:(\d+) .*y1:(\d+) .*w:(\d+) h:(\d+)/.exec(stderr) ?? []).map(Number)
    const isFound = w && h && w < PLANE && h < PLANE
    return isFound ? showing(text, [x!, y!, w, h]) : text
  })
}
