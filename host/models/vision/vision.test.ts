/*
 * Runs the vision functions against a scripted Ollama server and checks what they send and how
 * they report failures. `start` decides which models are installed and what the server answers,
 * and sets the address that the functions read at each call.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type ScriptEntry, type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { askAboutPictures, deepContext } from './ask'
import { ensureModel } from './ensure'

let llm: ScriptedLlm
beforeEach(() => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {})
})
afterEach(async () => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  await llm.close()
})

async function start(script: ScriptEntry[] = [], installed: string[] = []) {
  llm = await startLlm(script, { installed })
  vi.stubEnv('OLLAMA_BASE_URL', llm.url)
}

it('loads the small model once', async () => {
  vi.stubEnv('VISION_MODEL', 'eye')
  // Another model is installed, so 'eye' has to be pulled.
  await start([], ['other:latest'])
  expect(await ensureModel()).toEqual({ ok: true, model: 'eye', pulled: true })
  await llm.close()
  // The name is configured without a tag but listed with one, and still has to be found.
  await start([], ['eye:latest'])
  expect(await ensureModel()).toEqual({ ok: true, model: 'eye', pulled: false })
  await llm.close()
  expect(await ensureModel()).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^Ollama nicht erreichbar/),
  })
})

it('asks about pictures, briefly with the small model and at length with the bigger one', async () => {
  // 'all' is no number, so the layers on the card fall back to 0.
  vi.stubEnv('VISION_NUM_GPU', 'all')
  await start(['{"people":2}', '{"same":true}'])
  // The empty second picture has to vanish, and the first has to lose its head.
  const question = { question: 'How many?', images: ['data:image/png;base64,QUJD', ''] }
  expect(await askAboutPictures(question)).toEqual({ ok: true, answer: '{"people":2}', model: 'qwen3-vl:2b' })
  expect(llm.requests[0]!.body).toMatchObject({
    messages: [{ role: 'user', content: 'How many?', images: ['QUJD'] }],
    format: 'json',
    keep_alive: 0,
    options: { num_gpu: 0, temperature: 0, num_predict: 200 },
  })
  expect(await askAboutPictures({ ...question, deep: true })).toMatchObject({ model: 'gemma4:12b' })
  expect(llm.requests[1]!.body).toMatchObject({
    keep_alive: '5m',
    options: { temperature: 0, num_ctx: 16_384 },
  })
  // 25 pictures need 15,000, the 3000 characters 1000, and 4096 are added: 20,096, which rounds up
  // to 20 times 1024.
  expect(deepContext(25, 'x'.repeat(3000))).toBe(20_480)
})

it('says in German what is wrong', async () => {
  // One entry for each of the first three questions; the fourth has no picture and is turned away
  // before a request is made.
  await start([{ status: 400, error: 'x'.repeat(500) }, ' ', { raw: 'nope' }])
  const ask = async (images = ['QUJD']) => {
    const answer = await askAboutPictures({ question: 'Who?', images })
    return answer.ok ? answer.answer : answer.error
  }
  const refusal = await ask()
  expect(refusal).toMatch(/^Bildprüfer HTTP 400: \{"error":"x+$/)
  // The limit of 200 applies to the whole body, including the JSON around the message.
  expect(refusal).toHaveLength('Bildprüfer HTTP 400: '.length + 200)
  expect(await ask()).toBe('Bildprüfer gab keine Antwort')
  expect(await ask()).toMatch(/^Bildprüfer nicht erreichbar/)
  expect(await ask([''])).toBe('no picture or no question')
})
