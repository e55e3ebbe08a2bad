import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { ElementHandle } from 'puppeteer-core'
import { expect, test } from 'vitest'
import type * as Generation from '@/making/generation'
import type * as Cloud from '@/making/generation/cloud'
import type { currentProject as openProject } from '@/making/world/projects'
import type * as Services from '@/making/world/services'
import { startCloud } from '@/platform/standins/cloud'
import { type RunningApp, startApp } from './app'
import { ffmpeg, foldersIn, prepareTests, testFolder } from './helpers'

/**
 * These globals exist in the page, not in the test process. The imports above are types alone, so
 * none of the application's modules is loaded here; the names may be used only inside functions
 * given to evaluate.
 */
declare const generation: typeof Generation
declare const cloud: typeof Cloud
declare const services: typeof Services
declare const currentProject: typeof openProject
declare const setApiKey: (service: string, key: string) => Promise<void>

const folder = testFolder('cloud-media')
let outside: Awaited<ReturnType<typeof startCloud>>
let app: RunningApp

prepareTests(async () => {
  outside = await startCloud()
  app = await startApp({ ...foldersIn(folder), devPage: 'generation', env: outside.env })
  await app.page.waitForSelector('body[data-generation]')
  await app.page.waitForSelector('text/Noch keine Medien')
  await app.page.evaluate(async () => {
    for (const service of ['fal', 'runway', 'stability', 'openai'])
      await setApiKey(service, `key of ${service}`)
  })
})

const media = () => app.page.evaluate(() => currentProject.get()!.state().media)
const files = () => readdirSync(join(app.projectsRoot, 'Testfilm/assets'), { recursive: true })

test('a shot and a picture of the cloud lie in the project and play', async () => {
  const made = await app.page.evaluate(async () => {
    const shot = await cloud.fal.generateVideoWithPolling('Meer')
    const picture = await cloud.stability.generateImage('Meer')
    const project = currentProject.get()!
    // The line break in the prompt is there on purpose: the media list below has to show the name
    // on one line, as "Meer am Morgen".
    const film = await generation.addAIResultToMediaLibrary(
      project,
      shot.outputUrl,
      'video',
      'Meer\nam Morgen',
    )
    await generation.addAIResultToMediaLibrary(project, picture.url, 'image', 'Meer')
    return film
  })
  expect(made).toMatchObject({ duration: 2, thumbnail: expect.stringMatching(/^data:image\/jpeg/) })
  expect(made.path).toMatch(/^\/.*Testfilm\/assets\/media\/video\/.*\.mp4$/)
  expect(await media()).toMatchObject([
    { name: 'Meer am Morgen', type: 'video', source: 'ai-generated', hasAudio: true },
    { name: 'Meer', type: 'image', width: expect.any(Number), height: expect.any(Number) },
  ])
  // The list is exact, so it fixes the number of requests as well as the form of the key: four for
  // the shot, then one for the picture.
  expect(outside.requests.map(({ key }) => key)).toEqual([
    ...Array(4).fill('Key key of fal'),
    'Bearer key of stability',
  ])
  const card = await app.page.waitForSelector('[data-media-id] img')
  await card!.click()
  // A video element knows its width only after it has read the film's metadata, so 640 shows that
  // the file really loads.
  await app.page.waitForFunction(() =>
    [...document.querySelectorAll('video')].some(({ videoWidth }) => videoWidth === 640),
  )
})

test('what fails says why in German and leaves nothing behind', async () => {
  const before = [await media(), files()]
  // Two refusals for the first two calls below, in the same order: 401 leads to the sentence about
  // the key, 402 to the one about the credit.
  outside.refusals.push(
    { service: 'stability', status: 401, json: { errors: ['invalid key'] } },
    { service: 'stability', status: 402, json: { errors: ['no credits'] } },
  )
  const said = await app.page.evaluate(async () => {
    // A call that succeeds against expectation answers "gelungen", which then shows up in the
    // comparison instead of going unnoticed.
    const why = (work: Promise<unknown>) => work.then(() => 'gelungen', services.explainFailure)
    // The name and the type say PNG, but the content is plain text that cannot be read as a
    // picture.
    const broken = new File(['kein Bild'], 'a.png', { type: 'image/png' })
    const cancel = () => {
      throw Object.assign(new Error('cancelled'), { name: 'JobCancelled' })
    }
    // Each await ends before the next call starts, so the refusals meet the calls they are meant
    // for.
    return [
      await why(cloud.stability.generateImage('Meer')),
      await why(cloud.stability.generateImage('Meer')),
      await why(cloud.stability.removeBackground(broken)),
      await why(cloud.fal.generateVideoWithPolling('Meer', {}, cancel)),
    ]
  })
  expect(said).toEqual([
    'Stability AI nimmt den Schlüssel nicht an. Prüfe ihn in den Einstellungen unter „API-Schlüssel“.',
    'Das Guthaben bei Stability AI ist aufgebraucht.',
    'Der Dienst kann dieses Bild nicht lesen. Nimm eine PNG- oder JPEG-Datei.',
    'Abgebrochen.',
  ])
  await expect.poll(async () => [await media(), files()]).toEqual(before)
})

test('an object is taken out of a clip, which is made smaller for its way', async () => {
  const large = join(folder, 'large.mp4')
  // Random brightness hardly compresses, and a quantiser of 1 keeps nearly all of it. Twenty
  // frames of 1280 by 1440 are about 36.9 million samples, which brings this short clip above the
  // 10 MiB checked below.
  const noise = 'nullsrc=size=1280x1440:rate=10:duration=2,geq=random(1)*255:128:128'
  ffmpeg('-f', 'lavfi', '-i', noise, '-preset', 'ultrafast', '-qp', '1', large)
  // A real file input lets the page open the file from disk, without its bytes passing through
  // evaluate as an argument.
  const chooser = await app.page.evaluateHandle(() => {
    const input = document.createElement('input')
    input.type = 'file'
    document.body.append(input)
    return input
  })
  await (chooser as ElementHandle<HTMLInputElement>).uploadFile(large)
  // Emptied in place, so that the orders read below come from this test alone.
  outside.requests.length = 0
  const result = await app.page.evaluate(async (input) => {
    const progress: number[] = []
    const file = (input as HTMLInputElement).files![0]!
    const { blob } = await cloud.runwayTools.removeObjectFromVideo(file, 'die Tasse', {
      onProgress: (percent) => void progress.push(Math.round(percent)),
    })
    return { progress, before: file.size, type: blob.type, size: blob.size }
  }, chooser)
  expect(result.before).toBeGreaterThan(10 * 1024 ** 2)
  expect(result).toMatchObject({ type: 'video/mp4' })
  // How many steps the shrinking tells depends on the computer.
  expect(result.progress[0]).toBe(2)
  // Compared with a sorted copy: progress may stand still but not fall back.
  expect(result.progress).toEqual(result.progress.toSorted((a, b) => a - b))
  expect(result.progress.slice(-5)).toEqual([30, 35, 63, 95, 100])
  const orders = outside.requests.map(({ fields }) => Object.fromEntries(fields))
  expect(orders.find(({ promptText }) => promptText)).toMatchObject({
    promptText: 'Remove the following from this video, keeping everything else unchanged: die Tasse',
    videoUri: 'runway://a',
  })
  // One entry means one upload, and the next line says that it was smaller than the file chosen.
  expect(outside.uploads).toEqual([expect.any(Number)])
  expect(outside.uploads[0]).toBeLessThan(result.before)
})
