/*
 * Checks edits in the timeline that could go wrong by a few frames or by a shifted index. Most
 * steps use mouse and keys, but the tests also reach into the page's current project, to read
 * exact times or to change it in another's name during a drag. All share one app and one imported
 * clip, so the two drag tests undo their steps before the next test begins.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { currentProject as openProject } from '@/making/world/projects'
import { type RunningApp, startApp } from './app'
import { click, ffmpeg, foldersIn, importFilm, prepareTests, pressKeys, testFolder } from './helpers'

/**
 * Only a type for the compiler: the value is a global of the page, so it can be used solely inside
 * functions that the browser evaluates.
 */
declare const currentProject: typeof openProject

const folder = testFolder('flashes')
let app: RunningApp

prepareTests(async () => {
  const film = join(folder, 'Zwei.mp4')
  const pattern = (name: string) => ['-f', 'lavfi', '-i', `${name}=size=320x180:rate=25:duration=2`]
  // Two patterns of 2 s each are joined, so the picture changes at exactly 2 s, after 50 frames at
  // 25 per second.
  ffmpeg(...pattern('testsrc2'), ...pattern('smptebars'), '-filter_complex', 'concat=n=2:v=1', film)
  app = await startApp({ ...foldersIn(folder), devPage: 'generation' })
  await (await importFilm(app, film)).click()
  await app.page.waitForSelector('[data-clip-id]')
})

const cuts = () =>
  app.page.evaluate(() =>
    currentProject
      .get()!
      .state()
      .tracks.flatMap(({ clips }) => clips.map(({ start, duration }) => [start, duration])),
  )

test('a cut just before the change of the picture moves onto it, in one step', async () => {
  const { page } = app
  await page.evaluate(() => {
    const project = currentProject.get()!
    const { id } = project.state().tracks.flatMap(({ clips }) => clips)[0]!
    // 1.88 s is frame 47, three frames before the change of the picture, which leaves a short
    // flash of the first pattern after the cut.
    project.apply([{ type: 'SPLIT_CLIP', payload: { clipId: id, splitTime: 1.88 } }])
  })
  expect(await cuts()).toEqual([
    [0, 1.88],
    [1.88, expect.closeTo(2.12)],
  ])
  // Counts different ids, so several elements that belong to one clip do not count twice.
  await page.waitForFunction(
    () =>
      new Set(
        [...document.querySelectorAll('[data-clip-id]')].map((clip) => clip.getAttribute('data-clip-id')),
      ).size === 2,
  )
  await page.locator('[data-track-type=video] [data-clip-id]').click({ button: 'right' })
  await click(page, '::-p-text(Blitzer an Schnitten entfernen)')
  await page.waitForSelector('::-p-text(1 Schnitt liegt jetzt auf dem Bildwechsel)')
  expect(await cuts()).toEqual([
    [0, 2],
    [2, expect.closeTo(2)],
  ])
  await pressKeys(page, 'Control+KeyZ')
  // One undo must restore the old cut, although the end of one clip and the start of the other
  // both moved.
  await expect.poll(async () => (await cuts())[0]).toEqual([0, 1.88])
})

test('a point of a track’s volume stays in the hand while somebody else sets one before it', async () => {
  const { page } = app
  await (await page.$$('[title="Weitere Spur-Optionen"]')).at(-1)!.click()
  await click(page, '[role=menu] ::-p-text(Automation)')
  const { x, y } = (await (await page.waitForSelector('.cursor-crosshair'))!.boundingBox())!
  const points = () =>
    page.$$eval('.cursor-crosshair [aria-label]', (all) =>
      all.map((point) => point.getAttribute('aria-label')),
    )
  await page.mouse.click(x + 60, y + 20)
  await page.mouse.move(x + 120, y + 20)
  // Pressing on an empty spot sets a second point and keeps hold of it; the button stays down
  // until the assistant has set its own.
  await page.mouse.down()
  await expect.poll(points).toHaveLength(2)
  const [first] = await points()
  await page.evaluate(() => {
    const project = currentProject.get()!
    const { id: trackId } = project.state().tracks.find((track) => track.automationKeyframes?.volume)!
    // At 0.01 s this lies before both points, so the first moves from index 0 to 1 and the held
    // one from 1 to 2.
    const point = { trackId, param: 'volume', time: 0.01, value: 50 }
    project.apply([{ type: 'ADD_AUTOMATION_KEYFRAME', payload: point }], { by: 'assistant' })
  })
  await expect.poll(points).toHaveLength(3)
  await page.mouse.move(x + 140, y + 20, { steps: 3 })
  await page.mouse.up()
  // Had the drag gone on by its old index 1, it would have moved the first point, and this label
  // would differ.
  await expect.poll(async () => (await points())[1]).toBe(first)
  // Entf takes none out of the hand, which would hold the next one then.
  await page.mouse.move(x + 60, y + 20)
  await page.mouse.down()
  await page.mouse.move(x + 70, y + 30, { steps: 3 })
  await pressKeys(page, 'Delete')
  await page.mouse.move(x + 80, y + 30, { steps: 3 })
  await page.mouse.up()
  await expect.poll(async () => (await points())[1]).not.toBe(first)
  expect(await points()).toHaveLength(3)
  // Newest first: the last drag, the second point along with its drag, the assistant's point, the
  // first point.
  for (const _ of ['drag', 'point', 'other', 'point']) await pressKeys(page, 'Control+KeyZ')
})

test('so does a point of a clip’s volume', async () => {
  const { page } = app
  // Acts on the selected clip, so a clip must have been clicked before. The time is passed as an
  // argument because the function runs in the browser and cannot see variables from here.
  const setPoint = (time: number) =>
    page.evaluate((time) => {
      const project = currentProject.get()!
      const clipId = project.state().selectedClipId!
      const payload = { clipId, property: 'volume', keyframe: { time, value: 50 } }
      project.apply([{ type: 'ADD_KEYFRAME', payload }], { by: 'assistant' })
    }, time)
  const points = () =>
    page.$$eval('[data-clip-id] button[title$=" %"]', (all) => all.map(({ title }) => title))
  await page.locator('[data-track-type=video] [data-clip-id]').click()
  await setPoint(1)
  const point = (await page.waitForSelector('[data-clip-id] button[title="50 %"]'))!
  const { x, y } = (await point.boundingBox())!
  await page.mouse.move(x + 3, y + 3)
  await page.mouse.down()
  await page.mouse.move(x + 9, y + 9, { steps: 3 })
  // Set before the held point, it takes index 0 and pushes that one to 1.
  await setPoint(0.1)
  await expect.poll(points).toHaveLength(2)
  // Nor does a right click take it out of the hand.
  await page.mouse.click(x + 9, y + 9, { button: 'right' })
  await page.mouse.move(x + 9, y - 9, { steps: 3 })
  await page.mouse.up()
  expect(await points()).toHaveLength(2)
  // The newcomer must keep its 50 %; a drag that still followed index 0 would have changed it.
  await expect.poll(async () => (await points())[0]).toBe('50 %')
  for (const _ of ['drag', 'other', 'point']) await pressKeys(page, 'Control+KeyZ')
})

test('pictures that could not be drawn are there again, once their cause is gone, for a press', async () => {
  const { page } = app
  await page.evaluate(() => {
    const project = currentProject.get()!
    const { id: clipId } = project.state().tracks.flatMap(({ clips }) => clips)[0]!
    // The cast gets an effect past the types that is undefined, which makes drawing the preview
    // fail.
    project.apply([{ type: 'ADD_EFFECT_TO_CLIP', payload: { clipId, effect: undefined as never } }])
    project.apply([{ type: 'SELECT_CLIP', payload: clipId }])
  })
  await page.waitForSelector('[role=alert] ::-p-text(Preview Error)')
  // The cause has to go before the retry, which would otherwise meet the same effect again. A
  // single undo is expected to reach it, although the clip was selected afterwards.
  await pressKeys(page, 'Control+KeyZ')
  await click(page, '[role=alert] ::-p-text(Retry)')
  await page.waitForSelector('[role=alert]', { hidden: true })
})
