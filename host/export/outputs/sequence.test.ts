import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { makeSequence } from './sequence'

async function packed(codecWord: string) {
  const folder = mkdtempSync(join(tmpdir(), 'sequence-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const target = join(folder, 'Rabatt 50%.zip')
  const pieces = [3, 2].map((count, i) => {
    const path = `${target}.seg00000${i}.nut`
    const pictures = ['-f', 'lavfi', '-i', 'testsrc=s=32x32', '-frames:v', `${count}`, '-c:v', 'png']
    ffmpeg(...pictures, path)
    return { path, duration: count / 25 }
  })
  await makeSequence(target, {
    pieces,
    sound: null,
    codecWord,
    width: 32,
    height: 32,
    totalFrames: 5,
    fps: 25,
    folder,
    signal: new AbortController().signal,
  })
  return { folder, target }
}

test('the archive holds every picture of all pieces, whatever it is called', async () => {
  const { target } = await packed('png')
  const listed = execFileSync('python3', ['-m', 'zipfile', '-l', target], { encoding: 'utf8' })
  expect(listed.match(/frame_\d+\.png/g)).toEqual([1, 2, 3, 4, 5].map((number) => `frame_0000${number}.png`))
})

test('pictures for film labs say that they are meant for screens', async () => {
  const { folder, target } = await packed('dpx')
  execFileSync('python3', ['-m', 'zipfile', '-e', target, folder])
  const facts = ['-show_entries', 'stream=width,color_transfer,color_primaries', '-of', 'csv=p=0']
  const picture = join(folder, 'frame_00005.dpx')
  expect(execFileSync('ffprobe', ['-v', 'error', ...facts, picture], { encoding: 'utf8' }).trim()).toBe(
    '32,bt709,bt709',
  )
})
