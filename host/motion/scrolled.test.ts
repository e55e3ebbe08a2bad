import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { pointTrack } from './point'

const folder = mkdtempSync(join(tmpdir(), 'zerquill-scrolled-test-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))
const job = { signal: new AbortController().signal, progress() {} }

const [HEADER, NAME, STEP, FPS] = [90, 300, 6, 30]
/** Pixels that the page was scrolled after a number of pictures: down for two seconds, and back. */
const scrolledAt = (n: number) => STEP * Math.min(n, 120 - n)

test('a name that is scrolled under a fixed header is covered wherever it can be read, and called lost there', async () => {
  const names = [
    'Rechnung an',
    'Katharina Wiesner',
    'Musterstr. 14',
    '80331 München',
    'Betrag 1.240 €',
    'Danke!',
  ]
  writeFileSync(join(folder, 'page.txt'), [...names, ...names.toReversed()].join('\n'))
  const film = join(folder, 'page.mp4')
  const scroll = `${STEP}*min(n\\,120-n)`
  const text = `drawtext=textfile=${join(folder, 'page.txt')}:fontsize=34:line_spacing=24:x=300:y=225-${scroll}`
  const header = [
    `drawbox=x=0:y=0:w=iw:h=${HEADER}:color=0x2266aa:t=fill`,
    'drawtext=text=Meine Bank   Konten   Karten   Hilfe:fontsize=30:fontcolor=white:x=40:y=30',
  ]
  const source = ['-f', 'lavfi', '-i', `color=white:s=960x540:r=${FPS}:d=4`]
  ffmpeg(...source, '-vf', [text, ...header].join(), '-c:v', 'libx264', '-pix_fmt', 'yuv420p', film)
  const { places } = await pointTrack(
    { path: film, start: 0, end: 4, from: 0, x: 100 * (420 / 960), y: 100 * (NAME / 540) },
    job,
  )
  const hidden = places.filter((_, n) => NAME - scrolledAt(n) < HEADER - 20)
  expect(hidden.map(({ confidence }) => confidence)).toEqual(hidden.map(() => 0))
  // Half the height of letters, and of a mask around them.
  const [letters, mask] = [12, 20]
  for (const [n, { x, y }] of places.entries()) {
    const real = NAME - scrolledAt(n)
    const seen = [Math.max(HEADER, real - letters), real + letters] as const
    if (seen[1] <= HEADER) continue
    expect(Math.abs(x * 9.6 - 420)).toBeLessThan(3)
    const place = y * 5.4
    expect([n, place - mask < seen[0], place + mask > seen[1]]).toEqual([n, true, true])
  }
}, 300_000)
