/*
 * Puts titles and captions on the preview page of a running app and measures what the browser
 * draws: places of letters, opacity, colours and pixels. One app serves the whole run. A test
 * calls show(), which wraps a partial clip into a timeline with one track, seeks and waits for the
 * picture to settle, and then reads the DOM or a screenshot. The page is kept between calls, so a
 * second show() changes a page that has already drawn something, which one test relies on.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { EditorState, TimelineClip } from '@/common/project'
import { type RunningApp, startApp } from './app'
import './preview-page'

let app: RunningApp
beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  // show() calls this global, so the tests may not begin before the page has set it.
  await app.page.waitForFunction('globalThis.preview')
})
afterAll(() => app.stop())

/**
 * The fields of the given clip come last and override the defaults. The clip covers 0 to 4 s, so
 * the tests can seek as far as 3 s and still find it.
 */
const titled = (clip: Partial<TimelineClip>): Partial<EditorState> => ({
  fps: 30,
  tracks: [
    {
      id: 'text',
      name: 'Text',
      type: 'text',
      clips: [{ id: 'title', type: 'text', start: 0, duration: 4, ...clip }],
    },
  ],
})

async function show(clip: Partial<TimelineClip>, time = 0, exportMode = false) {
  // The function runs in the browser and sees its arguments, not the variables of the test.
  // Settling is awaited after the seek, because a measurement before it could still meet an
  // earlier picture.
  await app.page.evaluate(
    async (state, time, exportMode) => {
      preview.show(state, exportMode)
      preview.seek(time)
      await preview.api.settle()
    },
    titled(clip),
    time,
    exportMode,
  )
}

describe.each([
  ['the window', false],
  ['a film', true],
])('in %s', (_, exportMode) => {
  test('a typewriter writes word by word', async () => {
    const shown: string[] = []
    // Four words share 1000 ms, so a further word is due every 250 ms and the first one at once.
    // At 0.5 s the words of 0, 0.25 and 0.5 s are there: „eins zwei drei“.
    for (const time of [0, 0.25, 0.5, 0.75]) {
      const animation = { in: { presetId: 'typewriter-in', durationMs: 1000 } }
      await show({ props: { text: 'eins zwei drei vier' }, animation }, time, exportMode)
      // Letters that are still to come are already in the DOM with opacity 0, so the text alone
      // would not tell what is seen. The trim drops a space behind the last visible word.
      shown.push(
        await app.page.$$eval('[data-text-content] span span span', (spans) =>
          spans
            .flatMap((span) => (getComputedStyle(span).opacity === '0' ? [] : span.textContent!))
            .join('')
            .trim(),
        ),
      )
    }
    expect(shown).toEqual(['eins', 'eins zwei', 'eins zwei drei', 'eins zwei drei vier'])
  })

  test('custom code moves a title, and bad code leaves it in its place', async () => {
    const leftWith = async (customCode: string) => {
      const expressions = { posX: { type: 'custom', customCode } }
      await show({ props: { text: 'Titel', expressions } }, 0.5, exportMode)
      return app.page.$eval('[data-text-content]', (title) => {
        const canvas = title.closest<HTMLElement>('[data-preview-container]')!
        // The canvas may be shown smaller than it is laid out. Dividing by this ratio turns screen
        // pixels back into canvas pixels, the unit of the expected shift.
        const scale = canvas.getBoundingClientRect().width / canvas.offsetWidth
        return title.getBoundingClientRect().left / scale
      })
    }
    const place = await leftWith('0')
    // At 0.5 s the code gives sin(0.5 * 2) * 20 = 0.8415 * 20 = 16.83. The place with the code '0'
    // is subtracted, so the title's own position doesn't matter.
    expect((await leftWith('return Math.sin(time * 2) * 20;')) - place).toBeCloseTo(16.83, 2)
    // An endless loop must leave the title where '0' puts it, and must not keep the page from
    // answering the measurement.
    expect((await leftWith('while (true) {}')) - place).toBeCloseTo(0, 2)
    expect((await leftWith('document.title.length')) - place).toBeCloseTo(0, 2)
  })
})

test('an outline lies around the letters and leaves them as thick as they are', async () => {
  const whiteOf = async (outlineWidth: number) => {
    await show({ props: { text: 'MWA', fontSize: 200, outlineWidth, outlineColor: '#000000' } })
    const picture = await app.page.screenshot({ encoding: 'base64' })
    return app.page.evaluate(async (picture) => {
      const bitmap = await createImageBitmap(await (await fetch(`data:image/png;base64,${picture}`)).blob())
      const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!
      context.drawImage(bitmap, 0, 0)
      const { data } = context.getImageData(0, 0, bitmap.width, bitmap.height)
      let white = 0
      // Steps of four visit the red byte of each pixel. Adding shares of 255 lets a half-covered
      // edge pixel count as about a half, while the black outline adds nothing.
      for (let i = 0; i < data.length; i += 4) white += data[i]! / 255
      return white
    }, picture)
  }
  const plain = await whiteOf(0)
  // Makes sure that large letters were really drawn before their amount of white serves as the
  // divisor.
  expect(plain).toBeGreaterThan(10_000)
  // Three digits allow a deviation below 0.0005, so an outline that ate into the letters, or
  // widened them, would show.
  expect((await whiteOf(10)) / plain).toBeCloseTo(1, 3)
})

test.each([
  ['Der Hafen war am Morgen noch still. ', -1],
  ['مرحبا بكم في هذا الفيلم عن الميناء ', 1],
])('columns of „%s“ stand in the middle of their box, in the order of reading', async (words, side) => {
  const text = words.repeat(4).trim()
  await show({ props: { text, fontSize: 40, textBoxWidth: 1200, textBoxHeight: 800, columns: 2 } })
  const [first, above, below] = await app.page.$eval('[data-text-content]', (box) => {
    const letters = document.createTreeWalker(box, NodeFilter.SHOW_TEXT)
    const range = document.createRange()
    // nextNode() moves the walker to the first text node, so currentNode in the next line is that
    // same node. The range then spans just the first letter.
    range.setStart(letters.nextNode()!, 0)
    range.setEnd(letters.currentNode, 1)
    const begin = range.getBoundingClientRect()
    range.selectNodeContents(box)
    const [all, { x, y, width, bottom }] = [range.getBoundingClientRect(), box.getBoundingClientRect()]
    // The sign tells the half in which reading begins: -1 for the left column, 1 for the right.
    // The other two values are the gaps above and below the text, which must be nearly equal.
    return [Math.sign(begin.x - x - width / 2), all.y - y, bottom - all.bottom]
  })
  expect(first).toBe(side)
  expect(above).toBeGreaterThan(50)
  expect(Math.abs(above! - below!)).toBeLessThan(10)
})

test.each([
  ['boxes', { bgBoxEnabled: true, bgBoxPerLine: true }],
  ['underlines', { textDecoration: 'underline' }],
])('%s of lines that break by themselves end with their words', async (_, look) => {
  const text = 'Der Hafen war am Morgen noch still'
  await show({ props: { text, fontSize: 130, textWidth: 1000, wrapToWidth: true, ...look } })
  const asides = await app.page.$eval('[data-text-content]', (box) => {
    const lines = document.createRange()
    lines.selectNodeContents(box)
    const { x, width } = box.getBoundingClientRect()
    // For each rectangle of the text, the distance between its middle and that of the box. A space
    // hanging on at the end of a line would widen its rectangle and push the middle aside.
    return Array.from(lines.getClientRects(), (line) => Math.abs(line.x + line.width / 2 - x - width / 2))
  })
  expect(asides.length).toBeGreaterThan(2)
  expect(Math.max(...asides)).toBeLessThan(1)
})

test('the line through golden letters is of gold, also where it was under them before', async () => {
  // Both decorations are shown in turn on the same page, so the colour is read after a change from
  // one to the other and not on a fresh title.
  for (const textDecoration of ['underline', 'line-through'])
    await show({ props: { text: 'Wien', textEffect: 'gradient-gold', textDecoration } })
  const colour = await app.page.$eval(
    '[data-text-content]',
    (box) => getComputedStyle(box).textDecorationColor,
  )
  expect(colour).toBe('rgba(0, 0, 0, 0)')
})

const ARABIC = 'مرحبا بكم في الميناء.'
const spoken = (text: string) => ({ captionData: { text } as TimelineClip['captionData'] })
test.each<[string, number[], Partial<TimelineClip>]>([
  ['a title', [-1, 1], { props: { text: `${ARABIC}\nWillkommen.` } }],
  [
    'a title with a box behind each line',
    [-1, 1],
    { props: { text: `${ARABIC}\nWillkommen.`, bgBoxEnabled: true, bgBoxPerLine: true } },
  ],
  ['a typewriter', [-1], { props: { text: ARABIC }, animation: { in: { presetId: 'typewriter-in' } } }],
  ['a caption', [-1, 1], spoken(`${ARABIC}\nWillkommen.`)],
])('in %s, a full stop ends its line in the direction of reading', async (_, expected, clip) => {
  await show(clip, 3)
  const sides = await app.page.$eval('[data-text-content], [data-caption]', (box) => {
    const letters = document.createTreeWalker(box, NodeFilter.SHOW_TEXT)
    const placeOf = (node: Node, at: number) => {
      const range = document.createRange()
      range.setStart(node, at)
      range.setEnd(node, at + 1)
      return range.getBoundingClientRect().x
    }
    const places: { letter: string; x: number }[] = []
    // A letter is measured together with its index in the text node. The dots are found later in
    // this flat list, where the entry before a dot is the letter that it follows.
    while (letters.nextNode())
      [...letters.currentNode.textContent!].forEach((letter, at) => {
        places.push({ letter, x: placeOf(letters.currentNode, at) })
      })
    // A dot left of its preceding letter gives -1, as in Arabic, and one to the right gives 1.
    // Other letters give nothing.
    return places.flatMap(({ letter, x }, i) => (letter === '.' ? Math.sign(x - places[i - 1]!.x) : []))
  })
  // A title is drawn in layers on each other.
  expect([...new Set(sides)]).toEqual(expected)
})
