/*
 * Cuts a film through a plan, changes it by hand, and lets the chat cut it anew with a recorded
 * answer of the gateway. The rendered file is then judged by its pixels: length, order and the
 * hand-made loss of colour are read from a few frames. The setup makes a source whose colour tells
 * the place in it, and both plans are written with `piece`, so the expected frames follow from the
 * numbers in the test.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { recordedCut, type ScriptedGateway, startGateway } from '@/platform/standins/gateway'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { SCREEN_COLOURS } from '@/platform/standins/screenColours'
import { type RunningApp, startApp } from './app'
import { say, untilIdle } from './chat'
import { rendersIn } from './films'
import { click, ffmpeg, foldersIn, prepareTests, testFolder } from './helpers'
import '@/ui/app/closed-projects.dev'

const folder = testFolder('second-cut')
const race = join(folder, 'Rennen.mp4')
let llm: ScriptedLlm
let gateway: ScriptedGateway
let app: RunningApp

prepareTests(async () => {
  // Red fills seconds 0 to 3, green 3 to 6 and blue 6 to 9. The sound lasts 9 seconds to match,
  // and the colour of a frame tells which part of the source it was cut from.
  const colours = ['0xc03030', '0x30a040', '0x3040c0'].flatMap((colour) => {
    return ['-f', 'lavfi', '-i', `color=${colour}:s=640x360:r=25:d=3`]
  })
  const sound = ['-f', 'lavfi', '-i', 'sine=frequency=500:duration=9']
  const joined = ['-filter_complex', 'concat=n=3,format=yuv420p']
  ffmpeg(...colours, ...sound, ...joined, ...SCREEN_COLOURS, race)
  ;[llm, gateway] = await Promise.all([startLlm(), startGateway()])
  const env = { ...gateway.env, QWEN_BASE_URL: llm.url }
  app = await startApp({ devPage: 'closed-projects', isSeen: true, env, ...foldersIn(folder) })
  await app.page.waitForFunction('globalThis.closedProjects', { polling: 100 })
})

/**
 * Position and length are seconds in the source: `piece('Kurve', 3.5, 1)` takes 3.5 to 4.5, which
 * lies wholly in the green part.
 */
const piece = (name: string, from: number, length: number) =>
  `Clip [${name}]: Main Track from ${from} for ${length} s — Rennen.mp4`
/** The home page has a chat, too. */
const shown = (way: string) => `::-p-xpath(//${way}[not(ancestor::*[@hidden])])`

test('a film that was worked on by hand is shorter, upright and in another order when the chat is asked for that', async () => {
  const { page } = app
  const first = [
    piece('Start', 0.5, 2),
    piece('Kurve', 3.5, 2),
    piece('Ziel', 6.5, 2),
    'Ende: {"holdS": 0.5}',
  ]
  await page.evaluate(
    async (instruction, path) => {
      await closedProjects!.runPlanIntoProject({
        planReady: { instruction },
        runId: 'first',
        done: { changes: [], steps: [] },
        sourceFiles: [{ path }],
        uploadNames: ['Rennen.mp4'],
        projectName: 'Rennen',
        exportVideo: false,
      })
    },
    first.join('\n'),
    race,
  )
  await page.reload()
  await click(page, '[aria-label="Rennen öffnen"]')
  await page.waitForSelector(shown('*[@data-clip-id and contains(., "Kurve")]'))
  await page.evaluate(() => {
    // The wait for the clip above makes sure that the film is open, so there is a current project
    // to get. Taking the colour out is the work by hand that has to outlast the second cut.
    const film = closedProjects!.currentProject.get()!
    for (const { id: clipId } of film.state().tracks.flatMap(({ clips }) => clips))
      film.apply([{ type: 'UPDATE_CLIP_PROPS', payload: { clipId, props: { saturation: 0 } } }])
  })

  await click(page, shown('*[normalize-space(text())="KI-Chat"][not(ancestor::nav)]'))
  app.chooseFiles([race])
  await click(page, shown('button[@aria-label="Zielvideo hochladen"]'))
  await page.waitForSelector(shown('button[@aria-label="Rennen.mp4 ansehen"]//img'))
  // One second of Kurve, half a second of Start and the half second of hold from the first plan,
  // which isn't repeated here, make the 2 seconds that are asked for.
  const next = ['Format: 9:16', 'clear track [Main Track]', piece('Kurve', 3.5, 1), piece('Start', 0.5, 0.5)]
  const targets = ['Rennen.mp4']
  // The answer has to lie ready before the message is sent.
  gateway.add({ events: recordedCut({ requestId: 'run-1', instruction: next.join('\n'), targets }) })
  await say(app, 'Nur 2 Sekunden, hochkant, und fang mit der Kurve an')
  await page.waitForSelector('::-p-text(Nicht mehr im Film: „Ziel“)')
  await page.waitForSelector('text/Render fertig')
  await untilIdle(app)

  await page.waitForSelector(shown('*[normalize-space(text())="9:16"]'))
  const [film] = rendersIn(folder)
  // Four frames a second, each shrunk to one pixel. The strip is an eighth of the height, from the
  // middle: a wide picture fitted into 9:16 still fills about 0.32 of the height, so no empty edge
  // is mixed in.
  const small = ['-vf', 'fps=4,crop=iw:ih/8,scale=1:1:flags=area,format=rgb24', '-f', 'rawvideo', '-']
  const seen = [
    ...ffmpeg('-i', film!, ...small)
      .toString('hex')
      .matchAll(/(..)(..)(..)/g),
  ]
  // Green is a light grey, and red a dark one.
  const greys = seen.map(([, ...parts]) => {
    // A pixel is three bytes, so six hex digits. Where the channels lie 12 or more apart, colour
    // is left and the entry becomes `false`, which fails the comparison below.
    const levels = parts.map((part) => Number.parseInt(part, 16))
    const isGrey = Math.max(...levels) - Math.min(...levels) < 12
    return isGrey && (levels[0]! > 100 ? 'Kurve' : 'Start')
  })
  // Eight frames at four a second are 2 seconds. The last four are Start: two of the clip and two
  // of the hold.
  expect(greys).toEqual([...Array(4).fill('Kurve'), ...Array(4).fill('Start')])
})
