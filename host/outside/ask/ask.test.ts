/*
 * Puts questions to local servers in place of a real model, and checks what is sent and what comes
 * back. One web server offers the pictures to the whole file, with its addresses stubbed into the
 * environment; a test that needs a model starts its own server and points OLLAMA_BASE_URL to it
 * first. The tables at the end check the loop finder and the context size without any server.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startLlm } from '@/platform/standins/llm'
import { startServer } from '@/platform/standins/server'
import { startWeb, THINGS } from '@/platform/standins/web'
import { askLocally, contextFor } from '.'
import { endsInLoop } from './loops'

let web: Awaited<ReturnType<typeof startWeb>>
beforeAll(async () => {
  web = await startWeb()
  for (const [name, value] of Object.entries(web.env)) vi.stubEnv(name, value)
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await web.close()
})

test('a question goes out with the pictures that the model can read, under their names', async () => {
  const llm = await startLlm(['{"fits": 7}'])
  vi.stubEnv('OLLAMA_BASE_URL', llm.url)
  const pictures = ['jpg', 'avif', 'webp'].map((format) => web.pictureOf(THINGS[0]!, format, '64x64'))
  const format = { type: 'object' }
  const imageUrls = [...pictures, `${web.url}/gone.png`]
  const imageKeys = ['c1', 'c2', 'c3', 'c4']
  const answer = await askLocally({ model: 'qwen3-vl:8b', prompt: 'Which?', imageUrls, imageKeys, format })
  // The AVIF picture c2 is not of a readable kind and c4 can't be loaded. Names follow their
  // pictures, so c3 becomes picture 2 in the prompt.
  expect(answer).toMatchObject({
    success: true,
    answer: '{"fits": 7}',
    included: ['c1', 'c3'],
    missing: [pictures[1], imageUrls[3]],
  })
  const { body } = llm.requests[0]!
  expect(body).toMatchObject({ format, options: { temperature: 0, num_ctx: 24_576 } })
  const [{ content, images }] = body.messages as unknown as [{ content: string; images: string[] }]
  expect(content).toBe('Which?\nThe pictures attached, in order: picture 1 = c1, picture 2 = c3.')
  expect(images).toHaveLength(2)
  // Only the picture that is gone is left here, so the question fails before a model is asked.
  expect(await askLocally({ model: 'm', prompt: '?', imageUrls: imageUrls.slice(3) })).toMatchObject({
    success: false,
    error: 'kein Bild ladbar',
  })
  await llm.close()
})

test('when the model that looks at finds is missing, the large one does it and says so', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The first reply refuses the model, the second answers the repeated question.
  const llm = await startLlm([{ status: 404, error: "model 'own:4b' not found" }, '{}'])
  vi.stubEnv('OLLAMA_BASE_URL', llm.url)
  vi.stubEnv('LOOK_MODEL', 'own:4b')
  const answer = await askLocally({ model: 'look', prompt: '?' })
  expect(answer).toMatchObject({ success: true, model: 'gemma4:12b', insteadOf: 'own:4b' })
  expect(warn).toHaveBeenCalled()
  await llm.close()
})

test('an answer that only repeats itself is ended and closed', async () => {
  let heard = 0
  const row = '{"id": "c1", "note": "a boat"}, '
  const server = await startServer(async (_, response) => {
    const say = (content: string) => response.write(`${JSON.stringify({ message: { content } })}\n`)
    say('{"fits": [')
    // The server never ends its answer by itself; it goes on until the connection closes, so the
    // asker has to hang up.
    const timer = setInterval(() => {
      heard++
      say(row)
    }, 5)
    response.on('close', () => clearInterval(timer))
  })
  vi.stubEnv('OLLAMA_BASE_URL', server.url)
  const answer = await askLocally({ model: 'm', prompt: '?', watchLoops: true })
  expect(JSON.parse((answer as { answer: string }).answer).fits.length).toBeGreaterThan(3)
  const said = heard
  await new Promise((resolve) => setTimeout(resolve, 100))
  // An open connection would bring about 20 more rows in 100 ms.
  expect(heard - said).toBeLessThan(5)
  await server.close()
})

// The sentence has 17 characters and must stand 8 times at the end, 136 characters, of the 153
// here. The rows of the list differ in their id, and the three words are shorter than the least
// loop of 120.
test.each([
  [`${'x'.repeat(300)}`, true],
  ['The boat leaves. '.repeat(9), true],
  [`[${Array.from({ length: 40 }, (_, id) => `{"id": ${id}, "fits": 3}`).join()}]`, false],
  ['yes yes yes', false],
])('of %s it is %s that the model hangs', (text, hangs) => {
  expect(endsInLoop(text)).toBe(hangs)
})

// Twenty pictures need 2 + 26,000 + 4,096 = 30,098, one step above the least; 40,000 asked for
// needs two steps.
test.each([
  ['short', 0, 0, 24_576],
  ['short', 20, 0, 32_768],
  ['short', 0, 40_000, 40_960],
])('%s with %i pictures and %i asked for gets a context of %i', (prompt, pictures, asked, context) => {
  expect(contextFor(prompt, pictures, asked)).toBe(context)
})
