/*
 * Draws in the graphic editor with pointer and keys, and checks the outcome in the layers of the
 * document, in a hash of the canvas and in elements of the page. The tests give places in a
 * composition of 1920 by 1080; `at` turns them into places on the screen, and `drag` and `tap`
 * build on it. The tests share the app in `app`, which `start` replaces when one of them restarts
 * it. Layers and the chosen tool carry over from test to test, so some count from what they find
 * and others delete it first.
 */
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { type BezierPath, findProperty, type GraphicDocument } from '@/common/graphics'
import { type RunningApp, startApp } from './app'
import { click, foldersIn, prepareTests, pressKeys, testFolder } from './helpers'

const folder = testFolder('graphic-drawing')
let app: RunningApp

/**
 * Serves the first launch as well as the restart within a test. Both get the same folders, so the
 * second app finds what the first has saved.
 */
const start = async () => {
  app = await startApp({ devPage: 'graphic-editor', ...foldersIn(folder) })
  await app.page.waitForSelector('[data-gfx-picture] canvas')
}
prepareTests(start)
// Gives up whatever the last test left open. The tool stays as it was: the second test writes
// without pressing `t`, because the first one did.
beforeEach(async () => {
  await app.page.keyboard.press('Escape')
})

const layers = () =>
  app.page.evaluate(
    () => (graphicWorkbench!.getState().graphicDocument as GraphicDocument).items[0]!.comp.layers,
  )
/** From the composition to the screen. */
async function at(x: number, y: number): Promise<[number, number]> {
  // Measured at each call, since zooming and scrolling move the picture. The numbers act as shares
  // of 1920 and 1080, so 960 is the middle at any zoom. In the composition of 3840 by 2160 near
  // the end, [300, 300] therefore hits 600, 600.
  const box = (await (await app.page.$('[data-gfx-picture]'))!.boundingBox())!
  return [box.x + (x * box.width) / 1920, box.y + (y * box.height) / 1080]
}
async function drag(from: [number, number], to: [number, number]) {
  const { mouse } = app.page
  await mouse.move(...(await at(...from)))
  await mouse.down()
  // Worked out after the press, from where the picture is then. The last 5 px are covered in two
  // small moves, so the pointer comes to the target slowly before the release.
  const [x, y] = await at(...to)
  await mouse.move(x - 5, y - 5, { steps: 3 })
  await mouse.move(x, y, { steps: 2 })
  await mouse.up()
}
const tap = async (x: number, y: number) => app.page.mouse.click(...(await at(x, y)))
/**
 * Resolves once the number is exactly `count` and times out otherwise. The empty object stands in
 * the place of the options; `count` reaches the page as `wanted`.
 */
const layerCount = (count: number) =>
  app.page.waitForFunction(
    (wanted) =>
      (graphicWorkbench!.getState().graphicDocument as GraphicDocument).items[0]!.comp.layers.length ===
      wanted,
    {},
    count,
  )

/** Tells pictures apart: only what is drawn, without anything that lies on it. */
const pixels = () =>
  app.page.evaluate(async () => {
    await document.fonts.ready
    // What was typed is drawn with the next frame.
    for (let i = 0; i < 3; i++) await new Promise(requestAnimationFrame)
    // The data URL is long, so its digest is compared instead: 20 numbers in a string. One changed
    // pixel gives another string, and so does a canvas of another size.
    const canvas = document.querySelector<HTMLCanvasElement>('[data-gfx-picture] canvas')!
    const drawn = new TextEncoder().encode(canvas.toDataURL())
    return [...new Uint8Array(await crypto.subtle.digest('SHA-1', drawn))].join(' ')
  })

test('written text does not move when the field is gone, and one undo takes it back', async () => {
  const { page } = app
  await page.keyboard.press('t')
  const empty = await pixels()
  await tap(700, 400)
  await page.waitForSelector('[aria-label="Text bearbeiten"]')
  await page.keyboard.type('Hallo')
  // Until Inter is loaded, the letters may be drawn in a substitute, and a picture taken then
  // would differ from the later one for the wrong reason.
  await page.waitForFunction(() => document.fonts.check('72px Inter'))
  await expect.poll(pixels).not.toBe(empty)
  // Taken while the field is still open; the same hash after Escape means that no letter has
  // shifted by a pixel.
  const written = await pixels()
  await page.keyboard.press('Escape')
  await page.waitForSelector('[aria-label="Text bearbeiten"]', { hidden: true })
  await layerCount(1)
  await expect.poll(pixels).toBe(written)
  expect((await layers())[0]).toMatchObject({ kind: 'text', name: 'Hallo' })
  // Creating the layer and typing into it count as one step, so a single undo goes from one layer
  // to none.
  await pressKeys(page, 'Control+KeyZ')
  await layerCount(0)
})

test('text that is saved while it is written is there, is written on, and one undo takes it back', async () => {
  const { page } = app
  const written = async () => findProperty((await layers())[0]!, 'text/content')!.value
  await tap(700, 400)
  await page.waitForSelector('[aria-label="Text bearbeiten"]')
  await page.keyboard.type('Guten')
  // Saving puts the text into the document but leaves the field open, so that ' Tag' continues the
  // same text. The undo at the end must still remove the layer in one go, without stopping at
  // 'Guten'.
  await pressKeys(page, 'Control+KeyS')
  await layerCount(1)
  expect(await written()).toBe('Guten')
  await page.keyboard.type(' Tag')
  await page.keyboard.press('Escape')
  await expect.poll(written).toBe('Guten Tag')
  await pressKeys(page, 'Control+KeyZ')
  await layerCount(0)
})

test('who writes more than the frame of a text has room for sees what is typed', async () => {
  const { page } = app
  const colour = () => page.$eval('[aria-label="Text bearbeiten"]', (field) => getComputedStyle(field).color)
  // The frame is 300 wide and 100 high. 'Konzert' fits, and the field keeps its own letters
  // transparent. With the longer text it has to show them in a colour.
  await drag([500, 300], [800, 400])
  await page.waitForSelector('[aria-label="Text bearbeiten"]')
  await page.keyboard.type('Konzert')
  expect(await colour()).toBe('rgba(0, 0, 0, 0)')
  await page.keyboard.type(' im Hof der alten Brauerei')
  await expect.poll(colour).not.toBe('rgba(0, 0, 0, 0)')
  await page.keyboard.press('Escape')
  await pressKeys(page, 'Control+KeyZ')
  await layerCount(0)
})

test('an S of four points is closed, filled, bent and trimmed, and there after a restart', async () => {
  const { page } = app
  await page.keyboard.press('p')
  // A drag with the pen sets a point at its start and pulls the curve towards its end, while a
  // plain click sets a corner.
  await drag([700, 300], [500, 300])
  await drag([700, 540], [900, 640])
  // Whoever takes the hand for a moment goes on drawing.
  await page.keyboard.press('h')
  await page.keyboard.press('p')
  await drag([500, 800], [400, 800])
  await drag([1000, 500], [1000, 400])
  // Pressing the first point again closes the path, which is then a layer. The hash is taken after
  // the gizmo has appeared, as a sign that the drawing is over.
  await tap(700, 300)
  await layerCount(1)
  await page.waitForSelector('[data-gizmo]')
  const drawn = await pixels()

  // The double click lands inside the filled shape and opens its points; next, the one at [1000,
  // 500] is pulled away.
  await page.mouse.click(...(await at(950, 560)), { count: 2 })
  await page.waitForSelector('[data-path-edit]')
  await drag([1000, 500], [1300, 300])
  await expect.poll(pixels).not.toBe(drawn)
  const bent = await pixels()
  // While the points are being edited, Delete must not reach the layer. The picture is compared
  // with `bent` again further down.
  await page.keyboard.press('Delete')
  await layerCount(1)
  await page.keyboard.press('Escape')
  await page.waitForSelector('[data-path-edit]', { hidden: true })

  // Escape takes a drag back while it is under way.
  await page.mouse.move(...(await at(900, 450)))
  await page.mouse.down()
  await page.mouse.move(...(await at(1100, 600)), { steps: 5 })
  await expect.poll(pixels).not.toBe(bent)
  await page.keyboard.press('Escape')
  await page.mouse.up()
  await expect.poll(pixels).toBe(bent)

  // Adds the trimming from the menu and sets its end from 100% to 60, which changes the picture
  // once more.
  await click(page, '[aria-label="Eigenschaften öffnen"]')
  await click(page, '[data-path="contents"] [title="Hinzufügen"]')
  await click(page, '::-p-xpath(//*[@role="menuitem"][.="Pfade trimmen"])')
  await click(page, '::-p-xpath(//*[contains(@data-path, "/end")]//button[.="100%"])')
  await page.keyboard.type('60')
  await page.keyboard.press('Enter')
  await expect.poll(pixels).not.toBe(bent)
  const trimmed = await pixels()
  await pressKeys(page, 'Control+KeyS')
  // Waits for the note that the file has been saved; stopping the app earlier could lose the last
  // change.
  await page.waitForSelector('[title^="Gespeichert um"]')

  // `page` belongs to the stopped app from here on. The helpers read `app` at each call and so
  // reach the new one.
  await app.stop()
  await start()
  await layerCount(1)
  await expect.poll(pixels).toBe(trimmed)
})

test('a paragraph is written anew, widened by its frame, set larger and aligned', async () => {
  const { page } = app
  const before = (await layers()).length
  // A new layer comes first in the list, so index 0 is the paragraph written here.
  const stored = async (path: string) => findProperty((await layers())[0]!, path)!.value
  await page.keyboard.press('t')
  await drag([1000, 100], [1600, 400])
  await page.keyboard.type('Ein Absatz')
  // A press elsewhere ends the writing; a further text stays without letters and leaves nothing.
  await tap(200, 950)
  await page.keyboard.type(' ')
  await page.keyboard.press('Escape')
  await layerCount(before + 1)
  await page.keyboard.press('v')
  // Opening the text by a double click selects what it holds: the typing replaces 'Ein Absatz'
  // instead of adding to it.
  await page.mouse.click(...(await at(1300, 130)), { count: 2 })
  await page.waitForSelector('[aria-label="Text bearbeiten"]')
  await page.keyboard.type('Neuer Absatz')
  await page.keyboard.press('Escape')
  await expect.poll(() => stored('text/content')).toBe('Neuer Absatz')

  await page.keyboard.press('t')
  const handle = await page.waitForSelector('[data-text-box-handle="1,0"]')
  const box = (await handle!.boundingBox())!
  await page.mouse.move(box.x + 5, box.y + 5)
  await page.mouse.down()
  await page.mouse.move(...(await at(1800, 250)), { steps: 5 })
  await page.mouse.up()
  const widthNow = async () => ((await stored('text/box')) as number[])[0]!
  // The right side goes from 1600 to 1800, so about 800 is expected instead of 600; 780 allows for
  // the handle being grabbed a little off its middle. For a width of 800 the anchor becomes (600 -
  // 800) / 2 = -100.
  await expect.poll(widthNow).toBeGreaterThan(780)
  const width = await widthNow()
  // The left side stays: half of what came on the right goes to the anchor.
  expect(((await stored('transform/anchor')) as number[])[0]).toBeCloseTo((600 - width) / 2, 0)

  await click(page, '[role=tab][title=Zeichen]')
  await click(page, '[data-panel=character] button[aria-label=Schriftgrad]')
  await page.keyboard.type('40')
  await page.keyboard.press('Enter')
  await expect.poll(() => stored('text/size')).toBe(40)
  await click(page, '[role=tab][title=Ausrichten]')
  await click(page, '[aria-label="Links ausrichten"]')
  // 300 holds for any width: the left edge lies half the width left of the layer's origin, and the
  // anchor has moved by (600 - width) / 2. For 800 that is 400 - 100 = 300 between edge and
  // position.
  await expect.poll(async () => ((await stored('transform/position')) as number[])[0]).toBeCloseTo(300, 0)

  // In the timeline, too, Escape leaves the text as it was.
  await click(page, '[aria-label="Eigenschaften öffnen"]')
  // The order matters: Escape must leave the old text, which can be seen only before Control+Enter
  // stores the new one.
  for (const [ending, kept] of [
    ['Escape', 'Neuer Absatz'],
    ['Control+Enter', 'Verworfen?'],
  ] as const) {
    await click(page, '[data-path="text/content"] button[aria-label=Quelltext]')
    await page.waitForSelector('textarea[aria-label=Quelltext]:focus')
    await page.keyboard.type('Verworfen?')
    await pressKeys(page, ending)
    // The text is read after the editor has closed, so a late write would not be missed so easily.
    await page.waitForSelector('[aria-label="Quelltext bearbeiten"]', { hidden: true })
    expect(await stored('text/content')).toBe(kept)
  }
  await click(page, '[aria-label="Eigenschaften schließen"]')
})

test('a path keeps its points while the view moves, and Delete and undo mean them before the layers', async () => {
  const { page } = app
  const before = (await layers()).length
  // Escape gives a shape up that is being drawn.
  await page.keyboard.press('q')
  await page.mouse.move(...(await at(200, 200)))
  await page.mouse.down()
  await page.mouse.move(...(await at(500, 400)), { steps: 5 })
  await page.keyboard.press('Escape')
  await page.mouse.up()

  await page.keyboard.press('p')
  // Four corner points; the fifth, bent below, is given up by Escape before the release and must
  // not count.
  for (const x of [300, 500, 700, 900]) await tap(x, 900)
  // Escape gives up the point that is being bent, and none before it.
  await page.mouse.move(...(await at(1100, 900)))
  await page.mouse.down()
  await page.mouse.move(...(await at(1200, 800)), { steps: 5 })
  await page.keyboard.press('Escape')
  await page.mouse.up()
  const corner = await at(0, 0)
  // Space lends the hand for as long as it is held. Waiting for the hand to come and go keeps the
  // drag from setting a point, and the keys that follow from reaching the wrong tool.
  await page.keyboard.down('Space')
  await page.waitForSelector('[data-tool=hand]')
  await page.mouse.move(...(await at(900, 500)))
  await page.mouse.down()
  await page.mouse.move(...(await at(900, 400)), { steps: 5 })
  await page.mouse.up()
  await page.keyboard.up('Space')
  await page.waitForSelector('[data-tool=hand]', { hidden: true })
  expect(await at(0, 0)).not.toEqual(corner)
  // Backspace takes one of the four points and the undo another, rather than bringing the first
  // back or touching a layer. Enter finishes the open path with the remaining two.
  await page.keyboard.press('Backspace')
  await pressKeys(page, 'Control+KeyZ')
  await page.keyboard.press('Enter')
  await layerCount(before + 1)
  const [path] = await layers()
  expect(path!.source!.shape!.vertices).toHaveLength(2)
})

test('the place that somebody looks at stays in the middle at another zoom', async () => {
  const { page } = app
  const choose = async (zoom: string) => {
    await click(page, 'button[aria-label=Zoom]')
    await click(page, `[role=menu] ::-p-text(${zoom})`)
  }
  // Others have moved it.
  await choose('Anpassen')
  // The spot on the screen where the centre lies when the picture fits. It stays fixed while the
  // picture moves beneath it.
  const middle = await at(960, 540)
  // Tells which part of the picture lies under that spot, as shares of its width and height. When
  // it fits, this is 0.5 and 0.5; if the picture is 1920 wide and scrolls by 400 px, the first
  // becomes 0.5 + 400 / 1920, about 0.71.
  const seen = async () => {
    const [[left, top], [right, bottom]] = [await at(0, 0), await at(1920, 1080)]
    return [(middle[0] - left) / (right - left), (middle[1] - top) / (bottom - top)]
  }
  await choose('100%')
  await page.mouse.move(...middle)
  await page.mouse.wheel({ deltaX: 400, deltaY: 200 })
  let [x, y] = [0, 0]
  // The picture may still be on its way.
  await vi.waitFor(
    async () => {
      const before = x
      ;[x, y] = (await seen()) as [number, number]
      expect(x).toBeGreaterThan(0.6)
      // Passes when two readings 200 ms apart agree, that is, when the scrolling has come to rest.
      // The first attempt cannot pass, as `before` is still 0.
      expect(x).toBe(before)
    },
    { interval: 200 },
  )
  await choose('200%')
  // 200% of 1920 is 3840. The shares are read after this width is reached, since they mean little
  // halfway through the zoom.
  await expect.poll(async () => (await at(1920, 0))[0] - (await at(0, 0))[0]).toBeCloseTo(3840, 0)
  const [nextX, nextY] = await seen()
  expect(nextX).toBeCloseTo(x, 2)
  expect(nextY).toBeCloseTo(y, 2)
  await choose('Anpassen')
})

test('a picture that the graphics card has lost is drawn again', async () => {
  const drawn = await pixels()
  await app.page.$eval('[data-gfx-picture] canvas', (canvas) => {
    const { width, height } = canvas as HTMLCanvasElement
    ;(canvas as HTMLCanvasElement).getContext('2d')!.clearRect(0, 0, width, height)
    canvas.dispatchEvent(new Event('contextrestored'))
  })
  expect(await pixels()).toBe(drawn)
})

test('chosen layers move together, and a mask is seen and bent where it was drawn', async () => {
  const { page } = app
  const places = [400, 800, 1200]
  const ids = await page.evaluate((places) => {
    const { items } = graphicWorkbench!.getState().graphicDocument as GraphicDocument
    const compId = items[0]!.id
    const run = (id: string, params: object) =>
      graphicWorkbench!.dispatch({ type: 'GFX_COMMAND', payload: { id, params: { compId, ...params } } })
    for (const { id } of items[0]!.comp.layers) run('layer.delete', { layerIds: [id] })
    return places.map((x, i) => {
      const layerId = `box${i}`
      run('layer.new.shape', { layerId, shape: { type: 'rect', size: [200, 200] }, position: [x, 400] })
      // The position is set once more as a property, so that the boxes start at exactly [x, 400],
      // the numbers the expectation is built from.
      run('prop.set', { layerId, path: 'transform/position', value: [x, 400] })
      return layerId
    })
  }, places)
  await layerCount(3)
  const placeOf = async () => {
    const all = await layers()
    // Follows the order of `ids`, because the list of layers may be ordered differently, and
    // rounds off the fractions that come from screen pixels.
    return ids.map((id) => {
      const layer = all.find((one) => one.id === id)!
      return (findProperty(layer, 'transform/position')!.value as number[]).map(Math.round)
    })
  }
  await page.keyboard.press('v')
  await tap(400, 400)
  await page.keyboard.down('Shift')
  await tap(800, 400)
  await tap(1200, 400)
  await page.keyboard.up('Shift')
  // From [800, 430] to [900, 630] is 100 to the right and 200 down: the three boxes go from y 400
  // to 600, although just the middle one is grabbed.
  await drag([800, 430], [900, 630])
  await expect.poll(placeOf).toEqual(places.map((x) => [x + 100, 600]))

  // A press on an empty place drops the choice of three; the next one takes the first box, now at
  // [500, 600], to carry the mask.
  await tap(100, 1000)
  await tap(500, 600)
  await page.keyboard.press('m')
  const corners: [number, number][] = [
    [450, 550],
    [550, 550],
    [550, 650],
    [450, 550],
  ]
  // The last corner repeats the first and closes the triangle.
  for (const corner of corners) await tap(...corner)
  await page.keyboard.press('v')
  await page.waitForSelector('[data-mask-outline]')
  // Halfway between two corners on the upper edge of the mask, so the press meets its outline and
  // opens its points.
  await tap(500, 550)
  await page.waitForSelector('[data-path-edit^="masks/"]')
  const masked = await pixels()
  // [590, 690] still lies within the box, which reaches from 400 to 600 and from 500 to 700, so
  // the larger mask uncovers more of it.
  await drag([550, 650], [590, 690])
  await expect.poll(pixels).not.toBe(masked)
})

test('a box is what was dragged, also beside a turned layer, and a key asks for a composition by name', async () => {
  const { page } = app
  await page.evaluate(() => {
    const { items } = graphicWorkbench!.getState().graphicDocument as GraphicDocument
    const compId = items[0]!.id
    const run = (id: string, params: object) =>
      graphicWorkbench!.dispatch({ type: 'GFX_COMMAND', payload: { id, params: { compId, ...params } } })
    for (const { id } of items[0]!.comp.layers) run('layer.delete', { layerIds: [id] })
    const layerId = 'turned'
    run('layer.new.shape', { layerId, shape: { type: 'rect', size: [200, 200] }, position: [500, 400] })
    run('prop.set', { layerId, path: 'transform/rotation', value: 30 })
  })
  await layerCount(1)
  await click(page, '[role=tab][title=Ebene]')
  await page.keyboard.press('v')
  await tap(500, 400)
  // The turned layer is chosen while the new box is drawn. Measured along its tilted axes, the
  // drag would not come out as 300 by 200.
  await page.waitForSelector('[data-gizmo]')
  await page.keyboard.press('q')
  await drag([900, 300], [1200, 500])
  await layerCount(2)
  const box = (await layers()).find(({ id }) => id !== 'turned')!
  // Finds the first size with two numbers in the layer's JSON, wherever it is nested. The values
  // are rounded because the pointer works in pixels of the screen.
  const sizeOf = () =>
    JSON.stringify(box)
      .match(/"size".*?"value":\[([\d.]+),([\d.]+)\]/)!
      .slice(1)
      .map(Number)
  expect(sizeOf().map(Math.round)).toEqual([300, 200])

  await pressKeys(page, 'Control+Shift+KeyC')
  const name = await page.waitForSelector('[role=dialog] input')
  // Three clicks select the suggested name, so that the typing replaces it.
  await name!.click({ count: 3 })
  await page.keyboard.type('Kasten')
  await page.keyboard.press('Enter')
  await page.waitForSelector('[role=dialog]', { hidden: true })
  await expect.poll(async () => (await layers()).map(({ name }) => name)).toContain('Kasten')
  await page.waitForSelector('text/Vorkomposition')
  // The new composition is what is chosen now: Delete removes it and leaves the turned layer
  // alone.
  await page.keyboard.press('Delete')
  await layerCount(1)
})

test('a point set on a moving path is there at all of its times, also at those between frames', async () => {
  const { page } = app
  const way = { layerId: 'way', path: 'contents/sh_way_g/items/sh_way_s/path' }
  await page.evaluate((way) => {
    const { items } = graphicWorkbench!.getState().graphicDocument as GraphicDocument
    const { id: compId, comp } = items[0]!
    const run = (id: string, params: object) =>
      graphicWorkbench!.dispatch({ type: 'GFX_COMMAND', payload: { id, params: { compId, ...params } } })
    for (const { id } of comp.layers) run('layer.delete', { layerIds: [id] })
    const still = [0, 0].map(() => [0, 0])
    const line = (y: number) => ({
      vertices: [-300, 300].map((x) => [x, y]),
      inTangents: still,
      outTangents: still,
      closed: false,
    })
    const stroke = { color: '#ffffff', width: 20, opacity: 100 }
    const shape = { type: 'path', ...line(0) }
    run('layer.new.shape', { layerId: way.layerId, shape, size: [600, 0], position: [960, 540], stroke })
    run('prop.toggleAnimated', { ...way, t: 0 })
    // The second key lies at a thirtieth of the duration, and the rate is changed to 25
    // afterwards, so its time need not fall on a frame. With a duration of 10 s it would be at 1/3
    // s, or frame 8.33.
    run('prop.set', { ...way, value: line(200), t: comp.duration / 30 })
    run('comp.settings', { fps: { num: 25, den: 1 } })
  }, way)
  await layerCount(1)
  await page.keyboard.press('v')
  await page.mouse.click(...(await at(900, 540)), { count: 2 })
  await page.waitForSelector('[data-path-edit]')
  await page.keyboard.down('Control')
  // The line runs from x 660 to 1260 at y 540, so this press with Control adds a point between its
  // ends. Both keys must get it, or they would hold paths of different lengths: [3, 3], not [3,
  // 2].
  await tap(1000, 540)
  await page.keyboard.up('Control')
  const points = async () => {
    const { keys } = findProperty((await layers())[0]!, way.path)!
    return keys.map(({ v }) => (v as BezierPath).vertices.length)
  }
  await expect.poll(points).toEqual([3, 3])
})

test('a moving layer that is dragged while the graphic plays gets one key', async () => {
  const { page } = app
  const position = { layerId: 'mover', path: 'transform/position' }
  await page.evaluate((position) => {
    const { items } = graphicWorkbench!.getState().graphicDocument as GraphicDocument
    const compId = items[0]!.id
    const run = (id: string, params: object) =>
      graphicWorkbench!.dispatch({ type: 'GFX_COMMAND', payload: { id, params: { compId, ...params } } })
    for (const { id } of items[0]!.comp.layers) run('layer.delete', { layerIds: [id] })
    run('layer.new.shape', { layerId: 'mover', shape: { type: 'rect' }, position: [500, 400] })
    run('prop.toggleAnimated', { ...position, t: 0 })
  }, position)
  await layerCount(1)
  await page.keyboard.press('v')
  await tap(1500, 900)
  await page.keyboard.press('Space')
  const timecode = () => page.$eval('[data-gfx-timecode]', (text) => text.textContent)
  await expect.poll(timecode).not.toBe('00:00:00:00')
  await page.mouse.move(...(await at(500, 400)))
  await page.mouse.down()
  // Four moves, each held until the timecode has changed, so the drag surely spans several times.
  // A key written per move would leave up to five; expected are the one at 0 and one for the whole
  // drag.
  for (let x = 600; x < 1000; x += 100) {
    const before = await timecode()
    await page.mouse.move(...(await at(x, 500)))
    await expect.poll(timecode).not.toBe(before)
  }
  await page.mouse.up()
  await page.keyboard.press('Space')
  expect(findProperty((await layers())[0]!, position.path)!.keys).toHaveLength(2)
})

test('thin lines of a large composition are all seen in a small viewport', async () => {
  const { page } = app
  await page.evaluate(() => {
    const { items } = graphicWorkbench!.getState().graphicDocument as GraphicDocument
    const compId = items[0]!.id
    const run = (id: string, params: object) =>
      graphicWorkbench!.dispatch({ type: 'GFX_COMMAND', payload: { id, params: { compId, ...params } } })
    for (const { id } of items[0]!.comp.layers) run('layer.delete', { layerIds: [id] })
    run('comp.settings', { width: 3840, height: 2160 })
    // Twelve lines, 4 wide, from x 303 to 3284. In a small picture each is thinner than a dot, and
    // the step of 271 puts them at differing fractions of one.
    for (let i = 0; i < 12; i++) {
      const position = [303 + 271 * i, 1080]
      run('layer.new.shape', { layerId: `line${i}`, shape: { type: 'rect' }, size: [4, 1600], position })
    }
  })
  await page.setViewport({ width: 1366, height: 768 })
  /** How much of each line there is, in dots of the screen. */
  const lines = () =>
    page.$eval('[data-gfx-picture] canvas', (element) => {
      const canvas = element as HTMLCanvasElement
      const row = canvas.getContext('2d')!.getImageData(0, canvas.height / 2, canvas.width, 1).data
      return Array.from({ length: 12 }, (_, i) => {
        const middle = Math.round(((303 + 271 * i) * canvas.width) / 3840)
        // Adds up the opacity over eleven dots around the line, then divides by the width it
        // should have; 1 means fully there. On a canvas 640 wide, a line covers 4 / 6 of a dot:
        // 0.667 * 3840 / 640 / 4 = 1. The next line is about 45 dots away and does not disturb the
        // sum.
        let sum = 0
        for (let x = middle - 5; x <= middle + 5; x++) sum += row[4 * x + 3]! / 255
        return (sum * 3840) / canvas.width / 4
      })
    })
  // A line that was skipped would give about 0 and one drawn too wide more than 2; between them
  // there is room for differences in smoothing.
  await expect.poll(async () => Math.min(...(await lines()))).toBeGreaterThan(0.6)
  expect(Math.max(...(await lines()))).toBeLessThan(2)
})

test('an export in the background is seen over a graphic, too, and can be stopped there', async () => {
  const { page } = app
  await page.keyboard.press('q')
  await drag([300, 300], [600, 500])
  await pressKeys(page, 'Control+KeyE')
  // The answer to the file dialog has to be in place before the export is sent to the queue.
  app.chooseFiles([join(folder, 'Grafik.mp4')])
  await page.locator('[role=dialog] ::-p-text(Zur Warteschlange)').click()
  const progress = 'header [title="Exporte im Hintergrund: anzeigen"]'
  await click(page, progress)
  await click(page, '[role=dialog] [title="Export abbrechen"]')
  // The entry in the header goes away once the export is stopped, which shows that nothing is left
  // running in the queue.
  await page.waitForSelector(progress, { hidden: true })
})
