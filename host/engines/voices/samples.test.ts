/*
 * Runs the voice engine on files made here with FFmpeg and espeak-ng, both through the handlers
 * and by calling the functions of takes.ts. The tests share one temporary user folder and the
 * host's single sidecar, so an engine started in one test may still serve the next. The
 * environment is settled before the first start, because the sidecar reads it when it launches the
 * process.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { enginesFolder } from '@/host/analysis'
import { runHandler, type Sender } from '@/host/handlers'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { registerVoiceHandlers } from '.'
import { getVoiceSidecar, stopVoices } from './sidecar'
import { cleanRef, mouthActivity, pureRef } from './takes'

const userData = mkdtempSync(join(tmpdir(), 'zq-samples-'))
const folder = join(userData, 'voices/refs')
beforeAll(() => {
  mkdirSync(folder, { recursive: true })
  vi.stubEnv('ZRQ_USER_DATA', userData)
  vi.stubEnv('ZQ_ANALYSIS_PYTHON', '/usr/bin/python3')
})
// The engine goes first, since it may be running from a script in this folder and working on files
// in it.
afterAll(async () => {
  await stopVoices()
  rmSync(userData, { recursive: true })
})

test('voices that are being set up say what they can; given up, they end, and who waited for them goes on', async () => {
  const [packages, program] = [join(userData, 'packages'), join(userData, 'python')]
  mkdirSync(packages)
  // This package can be imported, but its pipeline takes 600 s to appear, far longer than the test
  // may last. Installing therefore hangs in the engine until it is given up.
  writeFileSync(join(packages, 'kokoro.py'), 'import time\ndef KPipeline(**_):\n    time.sleep(600)\n')
  // Adds to the PYTHONPATH that the sidecar sets instead of replacing it. With exec, Python takes
  // the shell's place, so a signal to the process reaches Python itself.
  const run = `PYTHONPATH="$PYTHONPATH:${packages}" exec /usr/bin/python3 "$@"`
  writeFileSync(program, `#!/bin/sh\n${run}\n`, { mode: 0o755 })
  vi.stubEnv('ZQ_VOICES_PYTHON', program)
  registerVoiceHandlers()
  const page = { notify() {}, gone: new AbortController().signal } as unknown as Sender
  const installing = runHandler(page, 'voices:install', [{ model: 'kokoro' }])
  // The installation was started without waiting for it; only once the engine is busy does the
  // probe show that it answers during the work.
  await expect.poll(() => getVoiceSidecar().busy(), { timeout: 30_000 }).toBe(true)
  expect(await runHandler(page, 'voices:probe', [])).toMatchObject({
    ok: true,
    models: { kokoro: { installed: true, ready: false } },
  })
  const video = join(folder, 'any.mp4')
  // Asked while the installation holds the engine. It has to be answered all the same, as
  // askVoices repeats what a restart cuts short. The video is never written: without questions the
  // list of answers is empty.
  const waiting = runHandler(page, 'voices:mouthActivity', [{ video, questions: [] }])
  await runHandler(page, 'voices:cancelInstall', ['kokoro'])
  expect(await installing).toMatchObject({ ok: false })
  expect(await waiting).toMatchObject({ ok: true, answers: [] })
  expect(getVoiceSidecar().busy()).toBe(false)
  vi.stubEnv('ZQ_VOICES_PYTHON', '')
}, 60_000)

test('who moves the mouth is seen, before any voice is set up', async () => {
  const face = join(enginesFolder(), 'samples/face.jpg')
  // A still face with a dark box over its mouth that is there for 0.17 s and gone for 0.17 s,
  // between the two times only. With mouth(0, 2) it shows at 0.10 s, not at 0.20 s, and again at
  // 0.40 s, where the remainder is 0.06.
  const mouth = (from: number, to: number) =>
    `movie=${face},loop=-1:1,setpts=N/25/TB,drawbox=130:146:28:10:#501010:fill:enable='between(t,${from},${to})*lt(mod(t,0.34),0.17)'`
  // The faces loop without end; the room's four seconds and shortest=1 give the film its length.
  const room = 'color=#606870:s=700x300:r=25:d=4[room];[room][left]overlay=0:0:shortest=1[one]'
  const video = join(folder, 'talk.mp4')
  ffmpeg(
    '-filter_complex',
    `${mouth(0, 2)}[left];${mouth(2, 4)}[right];${room};[one][right]overlay=400:0:shortest=1`,
    video,
  )
  // The right face is the same picture placed 400 pixels further on, so its box is the left one
  // with 400 added to both x values: 95 becomes 495, 194 becomes 594.
  const faces = [
    { label: 'left', boxes: [[1, 95, 68, 194, 167]] },
    { label: 'right', boxes: [[1, 495, 68, 594, 167]] },
  ]
  // The first span lies within the two seconds in which only the left mouth moves. The second
  // checks that a question without faces still gets its own answer, in its place.
  const questions = [
    { start: 0.4, end: 1.7, faces },
    { start: 1.2, end: 1.7, faces: [] },
  ]
  const { answers } = await mouthActivity({ video, frameSize: { w: 700, h: 300 }, questions })
  expect(answers).toEqual([
    {
      start: 0.4,
      end: 1.7,
      faces: {
        left: { score: expect.toSatisfy((score) => score > 1) },
        right: { score: expect.toSatisfy((score) => score < 0.5) },
      },
    },
    { start: 1.2, end: 1.7, faces: {} },
  ])
}, 120_000)

test('a sample keeps one of two voices; music is taken off only by its model', async () => {
  const say = (voice: string, text: string) => {
    const path = join(folder, `${voice}.wav`)
    execFileSync('espeak-ng', ['-v', voice, '-w', path, text])
    return path
  }
  const long =
    'Guten Abend, meine Damen und Herren, willkommen zu unserer Sendung über das Meer und seine Tiere.'
  const him = say('de+m3', long)
  const her = say('de+f2', 'Das finde ich spannend, ich war selbst oft am Hafen.')
  const both = join(folder, 'both.wav')
  ffmpeg('-i', him, '-i', her, '-filter_complex', '[0][1]concat=v=0:a=1', both)
  // Without an anchor the voice that speaks longer is kept; with her sample as the anchor it is
  // hers. Both calls write both.pure.wav, the second over the first, so the lengths compared below
  // come from the answers and not from the file.
  const [his, hers] = [await pureRef(both), await pureRef(both, her)]
  expect(his).toMatchObject({ path: join(folder, 'both.pure.wav'), voices: 2 })
  expect(his.durationS).toBeGreaterThan(5)
  expect(hers.durationS).toBeLessThan(5)
  expect(await pureRef(him)).toMatchObject({ voices: 1 })
  // No model that takes off music was set up here, and the call must fail with a code rather than
  // hand back the sample as it was.
  await expect(cleanRef(both)).rejects.toMatchObject({ code: 'EMISSING' })
}, 120_000)
