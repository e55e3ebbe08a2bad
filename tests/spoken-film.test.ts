/*
 * Takes a reference video and a topic through the chat to a rendered film, with local servers in
 * place of the language model, the gateway and the web. The gateway's answers are laid out
 * beforehand: a script, a failure while planning, and a plan. Between the failure and the second
 * attempt the test deletes the folder with the spoken video, then lets the run continue. The
 * requests, the sound file and the film show whether the earlier work was used again.
 */
import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { recordedCut, type ScriptedGateway, startGateway } from '@/platform/standins/gateway'
import { type ScriptedLlm, seeing, startLlm } from '@/platform/standins/llm'
import { startWeb } from '@/platform/standins/web'
import type { RunningApp } from './app'
import { attach, say, startChat } from './chat'
import { rendersIn, spokenIn } from './films'
import { ffmpeg, foldersIn, prepareTests, testFolder, VOICE_ENV } from './helpers'
import { PATIENCE } from './patience'

const folder = testFolder('spoken-film')
const reference = join(folder, 'Vorlage.mp4')
let llm: ScriptedLlm
let gateway: ScriptedGateway
let web: Awaited<ReturnType<typeof startWeb>>
let app: RunningApp

prepareTests(async () => {
  ;[llm, gateway, web] = await Promise.all([
    startLlm([seeing(() => ({ shows: 'the tower', fit: 9 }))]),
    startGateway(),
    startWeb(),
  ])
  const picture = 'testsrc2=s=320x180:r=25:d=6'
  ffmpeg('-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', 'sine=f=330:d=6', '-shortest', reference)
  const models = { QWEN_BASE_URL: llm.url, OLLAMA_BASE_URL: llm.url }
  app = await startChat(folder, { ...VOICE_ENV, ...web.env, ...gateway.env, ...models })
})

/**
 * Line b brings its own pause of 0.8 seconds; a and c take the 0.25 of the voice. The length of
 * the sound file is checked against these numbers further down.
 */
const SCRIPT = {
  request_id: 'text-1',
  language: 'de-DE',
  voice: { gender: 'male', pause_s: 0.25 },
  lines: [
    { id: 'a', text: 'Das ist der Eiffelturm.' },
    { id: 'b', text: 'Er ist dreihundertdreißig Meter hoch, und das schon lange.', pause_after_s: 0.8 },
    { id: 'c', text: 'Guten Morgen!' },
  ],
}
/**
 * The voice starts at second 1, so the film lasts one second longer than the narration. The insert
 * bears the name of `TOWER` and has the same start and length, 1 and 5.
 */
const PLAN = `Format: 16:9
Sprecher [Sprecher.wav]: Voice at 0:01
Insert [Turm]: Inserts at 1 for 5 s
Untertitel: {"words_per_line": 3}`
const TOWER = { name: 'Turm', query: 'Eiffel Tower', kind: 'web_image', want: 'picture', at_s: 1, seconds: 5 }

/**
 * The pattern is tried on the path below `root`, not just on the file's name, so it can ask for a
 * folder as well.
 */
const filesIn = (root: string, pattern: RegExp) =>
  readdirSync(root, { recursive: true, encoding: 'utf8' })
    .filter((name) => pattern.test(name))
    .map((name) => join(root, name))

const secondsOf = (path: string) => {
  const length = ['-show_entries', 'format=duration', '-of', 'csv=p=0']
  return Number(execFileSync('ffprobe', ['-v', 'error', ...length, path]))
}

test('a reference and a topic become a spoken film; what is spoken is not spoken again', async () => {
  const { page } = app
  const targets = ['Sprecher.mp4']
  const more = { outside_clips: [TOWER] }
  // Used up in this order: the script for the first request, the error for the first plan, the cut
  // for the plan after the restart of the run.
  gateway.add(
    { events: [{ event: 'narration_script', data: SCRIPT }] },
    { events: [{ event: 'error', data: { step: 'plan', message: 'Der Planer ist überlastet' } }] },
    { events: recordedCut({ requestId: 'cut-1', instruction: PLAN, targets, more }) },
  )
  await attach(app, reference, 'Referenzvideo')
  await say(app, 'Eiffel Tower')
  // Each takes several steps: reading, writing and speaking; planning, finding a picture and rendering.
  await page.waitForSelector('text/Der Planer ist überlastet', { timeout: 3 * PATIENCE })
  const { userData, projectsRoot } = foldersIn(folder)
  // What lay in the folder for passing files goes with a restart of the computer.
  const [checkpoint] = filesIn(userData, /pro-runs.*\.json$/)
  // The path comes from the saved state of the run. With its folder gone, the run can only go on
  // if the speech was also kept elsewhere.
  const { mp4File } = JSON.parse(readFileSync(checkpoint!, 'utf8')).narration.spoken
  rmSync(dirname(mp4File.path), { recursive: true })
  await say(app, 'weiter')
  await page.waitForSelector('text/Der Text ist gesprochen, der Schnitt wird geplant')
  await page.waitForSelector('text/Render fertig', { timeout: 3 * PATIENCE })

  const [first, , last] = gateway.edits()
  expect(first!.text('research')).toContain('It was built in 1889')
  expect([first!.files('reference_video'), last!.files('target_video')]).toEqual([['Vorlage.mp4'], targets])
  // One for each line, so three. Speaking again after the failure would make more.
  expect(spokenIn(folder)).toHaveLength(SCRIPT.lines.length)

  const told = JSON.parse(last!.text('narration')!)
  const spoken = told.lines.reduce(
    (sum: number, { start_s, end_s }: Record<string, number>) => sum + end_s! - start_s!,
    0,
  )
  const [voice, ...others] = filesIn(projectsRoot, /assets.*\.wav$/)
  expect(others).toEqual([])
  // 0.15 before the first line, then the pauses after a, b and c. If the lines took 5.5 seconds
  // together, the file would have 5.5 + 1.45 = 6.95.
  expect(secondsOf(voice!)).toBeCloseTo(0.15 + spoken + 0.25 + 0.8 + 0.25, 2)
  const [film] = rendersIn(folder)
  expect(secondsOf(film!)).toBeCloseTo(1 + told.duration_s, 0)
  // Averages a piece from the film, a quarter as wide and high, into a single pixel, so that
  // details do not matter.
  const pixel = ['-vf', 'crop=iw/4:ih/4:iw/3:ih/4,scale=1:1:flags=area,format=rgb24', '-f', 'rawvideo', '-']
  // Second 3 lies within the insert, which runs from 1 to 6. The found picture has to show there,
  // with much more red than blue.
  const [red = 0, , blue = 0] = ffmpeg('-ss', '3', '-i', film!, '-frames:v', '1', ...pixel)
  expect(red - blue).toBeGreaterThan(60)
})
