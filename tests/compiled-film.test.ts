import { join } from 'node:path'
import { expect, test } from 'vitest'
import { recordedCut, type ScriptedGateway, startGateway } from '@/platform/standins/gateway'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { frameNumber, startVideoSite } from '@/platform/standins/videosite'
import { startWeb } from '@/platform/standins/web'
import type { RunningApp } from './app'
import { attach, say, startChat } from './chat'
import { rendersIn } from './films'
import { makeFilm, prepareTests, testFolder, VOICE_ENV } from './helpers'
import { PATIENCE } from './patience'

const folder = testFolder('compiled-film')
const reference = join(folder, 'Vorlage.mp4')
let llm: ScriptedLlm
let gateway: ScriptedGateway
let site: Awaited<ReturnType<typeof startVideoSite>>
let web: Awaited<ReturnType<typeof startWeb>>
let app: RunningApp

prepareTests(async () => {
  const pick = { when: 'Pick the ONE passage', text: '{"pick": 1, "why": "ein ganzer Satz"}', times: 9 }
  ;[llm, gateway, site, web] = await Promise.all([
    startLlm([pick], { installed: ['gemma4:12b'] }),
    startGateway(),
    startVideoSite(),
    startWeb(),
  ])
  // The reference has to be on disk before the test attaches it.
  makeFilm(reference, 6, { hasSound: true })
  app = await startChat(folder, {
    ...VOICE_ENV,
    ...web.env,
    ...site.env,
    ...gateway.env,
    QWEN_BASE_URL: llm.url,
    OLLAMA_BASE_URL: llm.url,
  })
})

const WISHES = {
  request_id: 'wishes-1',
  topic: 'Der Hafen',
  wishes: [
    { id: 'auf', line: 'Boote fahren aus', seconds: 3, queries: ['Hafen'] },
    { id: 'zu', line: 'Gute Nacht', seconds: 3, queries: ['Nachtruhe'] },
  ],
}

test('a reference and a topic become a film of what others say; places without a clip are named', async () => {
  const { page } = app
  // Two answers, in the order of the run: the wishes for clips, then the cut that uses the one
  // clip found. Its file name has to agree in the instruction, the targets and the checks below.
  gateway.add(
    { events: [{ event: 'clip_wishes', data: WISHES }] },
    {
      events: recordedCut({
        requestId: 'run-0000-1',
        instruction: 'Clip [Boote]: Main Track from 1 for 3 s — clip-1-reisezeit.mp4',
        targets: ['clip-1-reisezeit.mp4'],
      }),
    },
  )
  await attach(app, reference, 'Referenzvideo')
  await say(app, 'Sätze über den Hafen')
  // Two places are wished for, and one of them gets a clip.
  await page.waitForSelector('text/Clips suchen — 1 von 2', { timeout: PATIENCE })
  await page.waitForSelector('text/Render fertig', { timeout: PATIENCE })

  // Counted from zero, so this is the second request.
  const second = gateway.edits()[1]!
  expect(second.files('target_video')).toEqual(['clip-1-reisezeit.mp4'])
  // An array inside toMatchObject must match in length, too: an entry for the wish "zu" would fail
  // here.
  const note = JSON.parse(second.text('narration')!)
  expect(note).toMatchObject({
    compilation: true,
    clips: [{ wish: 'auf', file: 'clip-1-reisezeit.mp4', start_s: 0.4, end_s: 4.9 }],
  })
  // The clip begins 0.4 s into its video, and the film a second later.
  const shown = await frameNumber(rendersIn(folder)[0]!, 1)
  // With precision 0 the result may be off by less than 0.5 s: frames 48 to 72 at 25 per second
  // pass for the expected 2.4 s.
  expect(shown / 25).toBeCloseTo(0.4 + 1 + 1, 0)
})
