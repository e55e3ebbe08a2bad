/*
 * Kills the app in the middle of a run, starts it again on the same folder and checks that the run
 * goes on from its first cut. The scripted servers live in the test process and outlast the crash,
 * so gateway.edits() covers both lives of the app. The director holds its answer back until the
 * promise killed is resolved, which fixes the moment of the crash. At the end the brightness of
 * the rendered film shows which seconds of the source were used.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import {
  type GatewayOptions,
  recordedCut,
  type ScriptedGateway,
  startGateway,
} from '@/platform/standins/gateway'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { SCREEN_COLOURS } from '@/platform/standins/screenColours'
import type { RunningApp } from './app'
import { attach, say, startChat } from './chat'
import { rendersIn } from './films'
import { ffmpeg, prepareTests, testFolder } from './helpers'
import { PATIENCE } from './patience'

const folder = testFolder('pro-run')
const film = (name: string) => join(folder, name)
let llm: ScriptedLlm
let gateway: ScriptedGateway
let app: RunningApp
/** Until then the director says nothing about the first cut. */
let killed: Promise<void>
/**
 * Gets its real function in prepareTests, where the promise hands over its resolve at once.
 */
let tellKilled = () => {}

const look = (video: string) => ({ move: 'look', video, look: 'quick', vdm2: { only: ['probe', 'shots'] } })

/** Looks at each video once, then wants two cuts. */
const director: GatewayOptions['director'] = async ({ state, look: seen, timeline, probe }) => {
  if (probe) return { move: 'done' }
  // The state travels with each answer, and its waves count the cuts. Without a timeline the
  // director looks at the reference, then at the target, then plans Welle 1. With one wave and a
  // timeline it plans Welle 2, and with two it is done.
  const waves = state.waves ?? []
  // Once resolved, the promise stays so, and the restarted app gets its answer without waiting.
  if (timeline && waves.length === 1) await killed
  if (timeline && waves.length === 2) return { move: 'done', state }
  if (!timeline && !seen) return { ...look('reference'), state }
  if (!timeline && seen?.video === 'reference') return { ...look('target'), state }
  return { move: 'plan', state: { ...state, waves: [...waves, {}] }, prompt: `Welle ${waves.length + 1}` }
}

/**
 * Used for both starts: the same folder is what lets the second app find the run of the first.
 */
const start = () => startChat(folder, { ...gateway.env, QWEN_BASE_URL: llm.url })

/** Each second has a grey of its own, over which something moves. */
const greyAt = (second: number) => 40 + 16 * second

prepareTests(async () => {
  killed = new Promise((resolve) => {
    tellKilled = resolve
  })
  ;[llm, gateway] = await Promise.all([startLlm(), startGateway({ director })])
  // The moving part runs through 0 to 8 and averages 4, so second 3 has 36 + 48 + 4 = 88, which is
  // what greyAt(3) gives.
  const picture = 'color=black:s=320x180:r=25:d=10,geq=lum=36+16*floor(T)+mod(X+8*N\\,9):cb=128:cr=128'
  for (const [name, tone] of [
    ['Vorlage.mp4', 330],
    ['Ausflug.mp4', 440],
  ] as const) {
    const inputs = [picture, `sine=f=${tone}:d=10`].flatMap((source) => ['-f', 'lavfi', '-i', source])
    ffmpeg(...inputs, '-shortest', ...SCREEN_COLOURS, film(name))
  }
  app = await start()
})

/** How bright the middle of a film is at a moment. */
function brightness(path: string, atS: number): number {
  const middle = ['-vf', 'extractplanes=y,crop=iw/4:ih/4', '-f', 'rawvideo', '-']
  // Takes one frame's luma from the middle quarter of width and height, one byte per pixel, so the
  // mean of the bytes is the brightness.
  const args = ['-v', 'error', '-ss', String(atS), '-i', path, '-frames:v', '1', ...middle]
  const greys = execFileSync('ffmpeg', args)
  return greys.reduce((sum, grey) => sum + grey, 0) / greys.length
}

test('a run that was killed behind its first cut goes on there, and its film shows what the plan names', async () => {
  const first = 'Clip [A]: Main Track from 2 for 2 s — Ausflug.mp4'
  // The second answer clears the track and lays both clips anew, so the first clip is not there
  // twice.
  const whole = ['clear track [Main Track]', first, 'Clip [B]: Main Track from 7 for 2 s — Ausflug.mp4']
  const targets = ['Ausflug.mp4']
  gateway.add(
    { events: recordedCut({ requestId: 'r1', instruction: first, targets }) },
    { events: recordedCut({ requestId: 'r2', instruction: whole.join('\n'), targets }), crlf: true },
  )
  await attach(app, film('Vorlage.mp4'), 'Referenzvideo')
  await attach(app, film('Ausflug.mp4'))
  await say(app, 'Schneide den Ausflug wie die Vorlage')
  // This text means that the first cut is done and the director is being waited for.
  await app.page.waitForSelector('text/Der Schnitt wird geprüft…', { timeout: 3 * PATIENCE })
  await app.crash()
  // Only after the crash: any earlier, the dying app could still get the plan for the second cut.
  tellKilled()

  app = await start()
  await app.page.waitForSelector('text/Schnitt im Projekt')
  await say(app, 'weiter')
  await app.page.waitForSelector('text/Welle 1 ist schon im Projekt und wird jetzt geprüft')
  await app.page.waitForSelector('text/Render fertig', { timeout: 3 * PATIENCE })
  // One analysis and one edit per wave show that nothing was done over again after the restart.
  expect(await app.page.$$('text/Dein Video 1 analysiert')).toHaveLength(1)
  expect(gateway.edits().map((edit) => edit.text('prompt'))).toEqual(['Welle 1', 'Welle 2'])
  const [video, ...others] = rendersIn(folder)
  expect(others).toEqual([])
  // At 1.5 s the first clip is at 2 + 1.5 = 3.5 s of its source, so second 3. At 3 s the second
  // clip is 1 s in, at 7 + 1 = 8 s. Neighbouring seconds are 16 apart, so a tolerance below 7
  // cannot mix them up.
  for (const [atS, second] of [
    [1.5, 3],
    [3, 8],
  ] as const)
    expect(Math.abs(brightness(video!, atS) - greyAt(second))).toBeLessThan(7)
})
