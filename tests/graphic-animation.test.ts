/*
 * Drives the graphic editor in one app that stays open for the whole chain of tests: pointer and
 * keys go in through the page, and results are read from the workbench's document or from what is
 * drawn. `run` dispatches commands directly to prepare layers and keys, while `layers` and `leaf`
 * fetch the state anew for comparison. The tests build on one another: layers such as `box`,
 * `other` and `two`, opened rows and an opacity of 37 come from earlier ones, so their order
 * matters. Edits may reach the document a little after the input, which is why many expectations
 * poll.
 */
import { expect, test, vi } from 'vitest'
import type { GraphicDocument, GraphicGroup, GraphicLayer, GraphicLeaf } from '@/common/graphics'
import { type RunningApp, startApp } from './app'
import { foldersIn, prepareChain, pressKeys, testFolder } from './helpers'

const folder = testFolder('graphic-animation')
/**
 * Ticks per second in the times of the document. A frame at 30 per second is a whole number of
 * them: 8_467_200_000.
 */
const SECOND = 254_016_000_000
let app: RunningApp

interface Workbench {
  dispatch(action: { type: string; payload: object }): void
  getState(): { graphicDocument: GraphicDocument }
}

prepareChain(async () => {
  app = await startApp({ devPage: 'graphic-editor', ...foldersIn(folder) })
  await app.page.setViewport({ width: 1366, height: 768 })
  await app.page.waitForSelector('[aria-label="Ebenen"]')
  // `run` is a `const` declared further down. It is reached after an `await`, when the module has
  // been evaluated.
  await run('layer.new.null', { layerId: 'other', name: 'Andere' })
  await run('layer.new.shape', { layerId: 'box', shape: { type: 'rect' }, name: 'Kasten' })
})

/**
 * The inner function runs in the page and cannot see variables of this file, so `id` and `params`
 * are handed over as arguments. The active composition is looked up at the time of the call; as
 * `params` is spread after it, a `compId` in there would win.
 */
const run = (id: string, params: object) =>
  app.page.evaluate(
    (id, params) => {
      const { dispatch, getState } = (globalThis as unknown as { graphicWorkbench: Workbench })
        .graphicWorkbench
      const compId = getState().graphicDocument.settings.activeCompId
      dispatch({ type: 'GFX_COMMAND', payload: { id, params: { compId, ...params } } })
    },
    id,
    params,
  )

const layers = (): Promise<readonly GraphicLayer[]> =>
  app.page.evaluate(() => {
    const { getState } = (globalThis as unknown as { graphicWorkbench: Workbench }).graphicWorkbench
    return getState().graphicDocument.items[0]!.comp.layers
  })
/**
 * Searches the direct children of the transform group and no deeper. An unknown layer throws here,
 * while an unknown `name` gives undefined in spite of the cast and fails at the caller.
 */
const leaf = async (name: string, layerId = 'box') => {
  const { root } = (await layers()).find(({ id }) => id === layerId)!
  const transform = root.children.find(({ matchName }) => matchName === 'transform') as GraphicGroup
  return transform.children.find(({ matchName }) => matchName === name) as GraphicLeaf
}

const tab = (name: string) => app.page.locator(`[role=tab][title="${name}"]`).click()
const timeline = '[aria-label="Ebenen"]'

/** Types into a number that reads as text. */
async function type(field: string, value: string) {
  await app.page.click(field)
  await app.page.keyboard.type(value)
  await app.page.keyboard.press('Enter')
}
/**
 * The field already holds a time, so its content is selected first and replaced by the typing. A
 * short form works too: a later test enters '2' for two seconds.
 */
const seek = async (time: string) => {
  await app.page.click(`${timeline} input[aria-label="Zeit"]`)
  await pressKeys(app.page, 'Control+KeyA')
  await app.page.keyboard.type(time)
  await app.page.keyboard.press('Enter')
}
/**
 * `dx` and `dy` are pixels of the screen. The way is split into `steps` moves; with 1 the pointer
 * leaps there in a single one.
 */
async function drag(from: { x: number; y: number }, dx: number, dy: number, steps = 12) {
  const { mouse } = app.page
  await mouse.move(from.x, from.y)
  await mouse.down()
  await mouse.move(from.x + dx, from.y + dy, { steps })
  await mouse.up()
}
/**
 * The place holds for the moment of the call. Measure again after anything that shifts the layout,
 * or the pointer hits something else.
 */
const middleOf = async (selector: string, index = 0) => {
  const element = (await app.page.$$(selector))[index]!
  const { x, y, width, height } = (await element.boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}

test('two values and F9 make an S, the graph shows and bends it', async () => {
  const { page } = app
  await page.click('[data-layer=box] button[data-grabs]')
  await page.click('[data-layer=box] [aria-label="Eigenschaften öffnen"]')
  const row = `${timeline} [data-path="transform/position"]`
  // The stopwatch sets the first key at the current time; another X typed at 2 s adds the second,
  // hence the length of 2.
  await page.click(`${row} [aria-label="Stoppuhr Position"]`)
  await seek('00:00:02:00')
  await type(`${row} [aria-label="Position X"]`, '1560')
  await vi.waitFor(async () => expect((await leaf('position')).keys).toHaveLength(2))
  const lane = `${timeline} [data-key]`
  await page.click(lane)
  const last = await middleOf(lane, 1)
  await page.keyboard.down('Shift')
  await page.mouse.click(last.x, last.y)
  await page.keyboard.up('Shift')
  await pressKeys(page, 'F9')
  await vi.waitFor(async () =>
    expect((await leaf('position')).keys.map(({ inInterp }) => inInterp)).toEqual(['bezier', 'bezier']),
  )

  // Makes the list 60 px narrower, so that a panel which came back with its default width would be
  // noticed at the end of this test.
  const width = '[aria-label="Breite der Ebenenliste"]'
  await drag(await middleOf(width), -60, 0)
  const { x: edge } = await middleOf(width)
  await tab('Diagrammeditor')
  const graph = '[aria-label="Diagrammeditor"]'
  // How much of the way is done at some shares of the time, as it is drawn.
  const way = () =>
    page.$eval(graph, (panel) => {
      const points = [...panel.querySelector('polyline')!.points]
      const [first, last] = [...panel.querySelectorAll('[data-key]')].map((key) => {
        const { e: x, f: y } = (key as SVGGElement).transform.baseVal.consolidate()!.matrix
        return { x, y }
      }) as [DOMPoint, DOMPoint]
      // Takes the drawn point nearest to each share of the time and tells its height as a share of
      // the way between the two keys. Both differences carry the same sign, so it does not matter
      // that y grows downwards: from 200 to 100, a point at 190 gives -10 / -100 = 0.1.
      return [0.2, 0.5, 0.8].map((share) => {
        const x = first.x + (last.x - first.x) * share
        const { y } = points.reduce((best, point) =>
          Math.abs(point.x - x) < Math.abs(best.x - x) ? point : best,
        )
        return (y - first.y) / (last.y - first.y)
      })
    })
  await page.waitForSelector(`${graph} polyline`)
  await vi.waitFor(async () => {
    // A straight line would give 0.2, 0.5 and 0.8 and miss the two outer limits. The S starts
    // slower and has done more than 0.85 of the way by 0.8 of the time.
    const [early, middle, late] = await way()
    expect(early).toBeLessThan(0.15)
    expect(middle).toBeCloseTo(0.5, 1)
    expect(late).toBeGreaterThan(0.85)
  })

  // Kept whole for the undo below: the drag consists of twelve moves, yet a single undo has to
  // restore exactly this easing.
  const before = (await leaf('position')).keys[0]!.easeOut
  await drag(await middleOf(`${graph} [aria-label="Ausgangsgriff"]`), 120, -40)
  await vi.waitFor(async () =>
    expect((await leaf('position')).keys[0]!.easeOut.influence).toBeGreaterThan(before.influence + 5),
  )
  await pressKeys(page, 'Control+KeyZ')
  await vi.waitFor(async () => expect((await leaf('position')).keys[0]!.easeOut).toEqual(before))
  await tab('Timeline')
  await page.waitForSelector(width)
  expect((await middleOf(width)).x).toBe(edge)
})

test('ten keys move as one step, and not onto others; Escape takes a drag back', async () => {
  const { page } = app
  // The first round switches the animation on at 0, the others add a key each. They lie 0.2 s
  // apart, which `times` reads as frames 0, 6, 12 and so on up to 54.
  for (let frame = 0; frame < 10; frame++)
    await run(frame === 0 ? 'prop.toggleAnimated' : 'prop.set', {
      layerId: 'box',
      path: 'transform/rotation',
      value: frame * 10,
      t: (frame * SECOND) / 5,
    })
  const rotations = `${timeline} [data-lane="transform/rotation"] [data-key]`
  await vi.waitFor(async () => expect(await page.$$(rotations)).toHaveLength(10))
  await page.click(rotations)
  await page.keyboard.down('Shift')
  // Starts at 1 because the plain click before has already chosen the key at index 0.
  for (let index = 1; index < 10; index++) {
    const { x, y } = await middleOf(rotations, index)
    await page.mouse.click(x, y)
  }
  await page.keyboard.up('Shift')
  const times = async () => (await leaf('rotation')).keys.map(({ t }) => Math.round((t / SECOND) * 30))
  const old = await times()
  // Grabbing one of the chosen keys takes the other nine along. 100 px are one second at this
  // zoom, so the key at frame 24 goes to 54, and one undo must bring ten keys back.
  await drag(await middleOf(rotations, 4), 100, 0)
  await vi.waitFor(async () => expect(await times()).toEqual(old.map((frame) => frame + 30)))
  await pressKeys(page, 'Control+KeyZ')
  await vi.waitFor(async () => expect(await times()).toEqual(old))

  const grabbed = await middleOf(rotations, 4)
  await page.mouse.move(grabbed.x, grabbed.y)
  await page.mouse.down()
  await page.mouse.move(grabbed.x + 60, grabbed.y, { steps: 5 })
  // Waits until the drag shows in the document. Otherwise the comparison after Escape could pass
  // before anything had moved. The release that follows must not apply the drag after all.
  await vi.waitFor(async () => expect(await times()).not.toEqual(old))
  await page.keyboard.press('Escape')
  await page.mouse.up()
  await vi.waitFor(async () => expect(await times()).toEqual(old))

  // Where another window comes to the front, no release is heard.
  await page.mouse.move(grabbed.x, grabbed.y)
  await page.mouse.down()
  await page.mouse.move(grabbed.x + 100, grabbed.y, { steps: 5 })
  // The drag ends here, at 100 px. The next 100 px must count for nothing: the keys are expected
  // 30 frames further, not 60, and the move is kept as one step that can be undone.
  await page.evaluate(() => dispatchEvent(new Event('blur')))
  await page.mouse.move(grabbed.x + 200, grabbed.y, { steps: 5 })
  await page.mouse.up()
  await vi.waitFor(async () => expect(await times()).toEqual(old.map((frame) => frame + 30)))
  await pressKeys(page, 'Control+KeyZ')
  await vi.waitFor(async () => expect(await times()).toEqual(old))

  // Alone, a key stops beside its neighbour.
  await page.mouse.click(grabbed.x, grabbed.y)
  // The plain click has narrowed the choice from ten keys to one, so nine are left.
  await pressKeys(page, 'Delete')
  await vi.waitFor(async () => expect(await times()).toHaveLength(9))
})

test('bars are moved, trimmed and stretched, layers put in another order', async () => {
  const { page } = app
  const box = async () => (await layers()).find(({ id }) => id === 'box')!
  // Rounds to whole frames at 30 per second but stays in seconds: 1.5 s comes out as 45 / 30. This
  // hides the small inaccuracy of a pointer.
  const seconds = (ticks: number) => Math.round((ticks / SECOND) * 30) / 30
  const bar = '[data-bar=box]'
  await drag(await middleOf(bar), 100, 0)
  await vi.waitFor(async () => expect(seconds((await box()).inPoint)).toBe(1))
  await drag(await middleOf(`${bar} [data-edge=in]`), 50, 0)
  await vi.waitFor(async () => expect(seconds((await box()).inPoint)).toBe(1.5))
  // With Alt held, the same edge stretches the layer instead of trimming it, so its `stretch`
  // rises above 100.
  await page.keyboard.down('Alt')
  await drag(await middleOf(`${bar} [data-edge=in]`), -50, 0)
  await page.keyboard.up('Alt')
  await vi.waitFor(async () => expect((await box()).stretch).toBeGreaterThan(100))
  // One undo for each of the three gestures: moved, trimmed, stretched. Their pixels were chosen
  // so that `inPoint` went from 0 to 1 and 1.5 s.
  for (let step = 0; step < 3; step++) await pressKeys(page, 'Control+KeyZ')
  await vi.waitFor(async () => expect((await box()).inPoint).toBe(0))

  await page.click('[data-layer=box] [aria-label="Eigenschaften schließen"]')
  // Shift adds `other` to the chosen `box`. The second call, before the layers are reordered,
  // takes it out again: with both of the two layers dragged, their order could not change.
  const chooseOther = async () => {
    await page.keyboard.down('Shift')
    await page.click('[data-bar=other]')
    await page.keyboard.up('Shift')
  }
  await chooseOther()
  const starts = async () => (await layers()).map(({ inPoint }) => seconds(inPoint))
  await drag(await middleOf(`${bar} [data-edge=in]`), 50, 0)
  await vi.waitFor(async () => expect(await starts()).toEqual([0.5, 0.5]))
  await pressKeys(page, 'Control+KeyZ')
  await vi.waitFor(async () => expect(await starts()).toEqual([0, 0]))
  // Of one that ends before the pointer, a frame is left, however quick that was.
  await run('layer.timing', { layerId: 'other', outPoint: SECOND })
  await drag(await middleOf(`${bar} [data-edge=in]`), 200, 0, 1)
  await vi.waitFor(async () => expect((await starts()).toSorted()).toEqual([29 / 30, 2]))
  for (let step = 0; step < 2; step++) await pressKeys(page, 'Control+KeyZ')
  await vi.waitFor(async () => expect(await starts()).toEqual([0, 0]))
  await chooseOther()

  const name = await middleOf('[data-layer=box] button[data-grabs]')
  await drag(name, 0, 40)
  await vi.waitFor(async () => expect((await layers()).map(({ id }) => id)).toEqual(['other', 'box']))
  await pressKeys(page, 'Control+KeyZ')
})

test('an effect is applied from the browser, set on two layers at once, and kept as a preset', async () => {
  const { page } = app
  await run('layer.new.solid', { layerId: 'wall', name: 'Wand', size: [400, 200] })
  await tab('Effekte & Vorgaben')
  await page.click('[data-layer=box] button[data-grabs]')
  await page.keyboard.down('Control')
  await page.click('[data-layer=wall] button[data-grabs]')
  await page.keyboard.up('Control')
  await page.type('input[aria-label^="Effekte und Vorgaben suchen"]', 'gaußscher')
  const effect = await page.waitForSelector('[aria-label="Effekte"] [role=button]')
  await effect!.click({ count: 2 })
  await tab('Effekteinstellungen')
  const radius = '[data-panel=effectControls] [aria-label="Radius"]'
  await page.waitForSelector(radius)
  await type(radius, '20')
  // `[^{}]*?` keeps the match within one object, so the 20 belongs to the radius itself. A global
  // `match` without a hit is null, not an empty list, hence `toBeNull` after the undo.
  const radii = async () =>
    JSON.stringify((await layers()).map(({ root }) => root)).match(/"matchName":"radius"[^{}]*?"value":20/g)
  await vi.waitFor(async () => expect(await radii()).toHaveLength(2))
  await pressKeys(page, 'Control+KeyZ')
  await vi.waitFor(async () => expect(await radii()).toBeNull())

  await page.click('[data-layer=wall] button[data-grabs]')
  await page.click('[aria-label="Vorgabe sichern"]')
  await page.waitForSelector('[role=dialog] input')
  // It is there although the search for its effect doesn't find it.
  await page.keyboard.type('Heller Schein')
  await page.keyboard.press('Enter')
  await page.waitForSelector('[role=dialog]', { hidden: true })
  await page.click('[data-layer=box] button[data-grabs]')
  await page.click('[aria-label="Animationsvorgaben"] [aria-label="Anwenden"]')
  // `box` still has the blur from the double click, since the undo took back the radius alone.
  // Together with the one from the preset of `wall` that makes two.
  await vi.waitFor(async () => {
    const { root } = (await layers()).find(({ id }) => id === 'box')!
    const effects = root.children.find(({ matchName }) => matchName === 'effects')
    expect((effects as GraphicGroup).children).toHaveLength(2)
  })

  await page.click('[data-layer=box] [aria-label="Sperren"]')
  await page.waitForSelector('[aria-label="Animationsvorgaben"] [title="Ebene ist gesperrt"]')
  // The button has the same label in both states, so this unlocks `box`, which the tests below
  // change.
  await page.click('[data-layer=box] [aria-label="Sperren"]')
})

test('an effect is dragged from the browser onto a layer', async () => {
  const { page } = app
  await tab('Effekte & Vorgaben')
  // `split` gives one piece more than there are ids. That cancels out, as both counts are made the
  // same way.
  const effects = async () =>
    JSON.stringify((await layers()).find(({ id }) => id === 'wall')).split('_effectId').length
  const before = await effects()
  const from = await middleOf('[aria-label="Effekte"] [role=button]')
  const to = await middleOf('[data-layer=wall]')
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  await page.mouse.move(to.x, to.y, { steps: 10 })
  // Moves the pointer one pixel to and fro with each retry, because a resting one sends no new
  // events. The button is released after the layer has shown its ring.
  let jitter = 0
  await vi.waitFor(async () => {
    jitter = 1 - jitter
    await page.mouse.move(to.x + jitter, to.y)
    // The layer shows that it takes the effect.
    expect(await page.$('[data-layer=wall].ring-2')).not.toBeNull()
  })
  await page.mouse.up()
  await vi.waitFor(async () => expect(await effects()).toBe(before + 1))
})

test('a number that is being typed stays with its layer when another one is pressed', async () => {
  const { page } = app
  await page.click('[data-layer=box] button[data-grabs]')
  await tab('Ebene')
  await page.click('[data-panel=layerProps] button[aria-label="Deckkraft"]')
  // There is no Enter: the press on `other` is what ends the entry. The 37 must go to the layer
  // that was chosen when typing began, and `other` must keep its 100.
  await page.keyboard.type('37')
  await page.click('[data-layer=other] button[data-grabs]')
  await vi.waitFor(async () => expect((await leaf('opacity')).value).toBe(37))
  expect((await leaf('opacity', 'other')).value).toBe(100)
})

test('who presses into the time of a graphic that plays, and elsewhere again, takes it nowhere', async () => {
  const { page } = app
  const field = `${timeline} input[aria-label="Zeit"]`
  // Without its colons, 00:00:02:15 reads as 215, so a further second adds 100.
  const digits = () =>
    page.$eval(field, (input) => Number((input as HTMLInputElement).value.replaceAll(':', '')))
  await page.keyboard.press('Space')
  await expect.poll(digits).toBeGreaterThan(0)
  await page.click(field)
  const seen = await digits()
  // The field has the focus while the graphic plays on. If its old content were stored on leaving,
  // the time would fall back to about `seen`. The limit of 70 leaves some slack below the 100 of a
  // full second.
  await new Promise((resolve) => setTimeout(resolve, 1000))
  await page.click(`${timeline} [aria-label=Pause]`)
  expect(await digits()).toBeGreaterThan(seen + 70)
})

test('a number tried out by the arrows and left by Escape is no step, however long one looked at it', async () => {
  const { page } = app
  await page.click('[data-layer=box] button[data-grabs]')
  const opacity = '[data-panel=layerProps] button[aria-label="Deckkraft"]'
  // A step of its own on top of the 37 from an earlier test. ArrowUp then shows 46 in the document
  // and Escape restores 45. The one undo at the end must reach 37; had the trial become a step, it
  // would stop short of that.
  await type(opacity, '45')
  await page.click(opacity)
  await page.keyboard.press('ArrowUp')
  await vi.waitFor(async () => expect((await leaf('opacity')).value).toBe(46))
  await new Promise((done) => setTimeout(done, 700))
  await page.keyboard.press('Escape')
  await vi.waitFor(async () => expect((await leaf('opacity')).value).toBe(45))
  await pressKeys(page, 'Control+KeyZ')
  await vi.waitFor(async () => expect((await leaf('opacity')).value).toBe(37))
})

test('a value of several layers shows what those have that can be changed', async () => {
  const { page } = app
  // With `other` locked, the number shown for both must come from `box`, the one that can be
  // changed.
  await run('layer.switch', { layerId: 'other', switch: 'locked', value: true })
  await page.click('[data-layer=other]')
  await page.keyboard.down('Shift')
  await page.click('[data-layer=box]')
  await page.keyboard.up('Shift')
  const opacity = '[data-panel=layerProps] button[aria-label="Deckkraft"]'
  await type(opacity, '41')
  await vi.waitFor(async () => expect((await leaf('opacity')).value).toBe(41))
  await vi.waitFor(async () => expect(await page.$eval(opacity, (shown) => shown.textContent)).toBe('41%'))
  await run('layer.switch', { layerId: 'other', switch: 'locked', value: false })

  // Its row in the timeline means both, too.
  const opened = '[data-layer=box] [aria-label="Eigenschaften öffnen"]'
  // The button carries this label while the rows are closed; clicking it blindly would fail if
  // they were already open.
  if (await page.$(opened)) await page.click(opened)
  await type(`${timeline} [data-path="transform/opacity"] button[aria-label="Deckkraft"]`, '52')
  for (const id of ['box', 'other'])
    await vi.waitFor(async () => expect((await leaf('opacity', id)).value).toBe(52))
})

test('two texts get the size that is typed, also where one of them had it', async () => {
  const { page } = app
  // `large` has 90 from the start and is chosen first, so typing 90 may look like no change at
  // all. `small` must still go from 40 to 90. Changing the tab ends the entry.
  for (const [layerId, size] of Object.entries({ small: 40, large: 90 }))
    await run('layer.new.text', { layerId, text: { content: layerId, size } })
  await page.click('[data-layer=large] button[data-grabs]')
  await page.keyboard.down('Shift')
  await page.click('[data-layer=small] button[data-grabs]')
  await page.keyboard.up('Shift')
  await tab('Zeichen')
  await page.click('[data-panel=character] button[aria-label=Schriftgrad]')
  await page.keyboard.type('90')
  await tab('Ebene')
  const sizes = async () => JSON.stringify(await layers()).match(/"matchName":"size"[^{}]*?"value":90/g)
  await vi.waitFor(async () => expect(await sizes()).toHaveLength(2))
})

test('a keyframe is set and taken away in all chosen layers', async () => {
  const { page } = app
  const twins = ['one', 'two']
  for (const layerId of twins) {
    await run('layer.new.null', { layerId })
    await run('prop.toggleAnimated', { layerId, path: 'transform/position', t: 0 })
  }
  // Counts the keys of both layers, although the buttons pressed below sit in a single row: one
  // key each at 0, two after adding at 2 s, one again after removing.
  const keys = () => Promise.all(twins.map(async (id) => (await leaf('position', id)).keys.length))
  await tab('Timeline')
  await page.click('[data-layer=one] button[data-grabs]')
  await page.keyboard.down('Control')
  await page.click('[data-layer=two] button[data-grabs]')
  await page.keyboard.up('Control')
  await page.click('[data-layer=two] [aria-label="Eigenschaften öffnen"]')
  await seek('00:00:02:00')
  await page.click(`${timeline} [data-path="transform/position"] [aria-label="Keyframe hinzufügen"]`)
  await expect.poll(keys).toEqual([2, 2])
  await page.click(`${timeline} [data-path="transform/position"] [aria-label="Keyframe entfernen"]`)
  await expect.poll(keys).toEqual([1, 1])
})

test('copied layers are chosen in place of the old ones', async () => {
  const { page } = app
  const before = await layers()
  await page.click('[data-layer=two] button[data-grabs]')
  await pressKeys(page, 'Control+KeyD')
  await expect.poll(async () => (await layers()).length).toBe(before.length + 1)
  // Delete hits whatever is chosen. Were that still the original, the copy would remain and the
  // list would differ from `before`.
  await pressKeys(page, 'Delete')
  await expect.poll(layers).toEqual(before)
})

test('a text that is being typed stays at its time when the ruler is pressed', async () => {
  const { page } = app
  await run('layer.new.text', { layerId: 'words', text: { content: 'Eins' } })
  await run('prop.toggleAnimated', { layerId: 'words', path: 'text/content' })
  await page.click('[data-layer=words] [aria-expanded=false]')
  await seek('2')
  await page.locator(`${timeline} button[aria-label="Quelltext"]`).click()
  await page.waitForSelector('textarea[aria-label="Quelltext"]:focus')
  await page.keyboard.type('Zwei')
  // This one press ends the entry and also sets another time. The text must be stored at 2 s,
  // where the writing began.
  await page.click('[aria-label="Zeitlineal"]')
  // `leaf` looks into the transform group alone, so the text group is walked here. Times are
  // turned into seconds.
  const contents = async () => {
    const { root } = (await layers()).find(({ id }) => id === 'words')!
    const text = root.children.find(({ matchName }) => matchName === 'text') as GraphicGroup
    const { keys } = text.children.find(({ matchName }) => matchName === 'content') as GraphicLeaf
    return keys.map(({ t, v }) => [t / SECOND, v])
  }
  await vi.waitFor(async () => expect((await contents()).at(-1)).toEqual([2, 'Zwei']))
})

test('the layers show the same time again after a look at their curves', async () => {
  const { page } = app
  const width = () => page.$eval('[data-bar]', (bar) => bar.getBoundingClientRect().width)
  const before = await width()
  await page.hover('[data-bar]')
  await page.keyboard.down('Alt')
  // Zooms in first: a timeline that came back at its default zoom could not be told from an
  // untouched one otherwise. The width of a bar in pixels serves as the measure.
  await page.mouse.wheel({ deltaY: -300 })
  await page.keyboard.up('Alt')
  await expect.poll(width).toBeGreaterThan(before * 1.2)
  const zoomed = await width()
  await tab('Diagrammeditor')
  await tab('Timeline')
  await page.waitForSelector('[data-bar]')
  expect(await width()).toBe(zoomed)
})
