/*
 * Checks how the editor treats SVG drawings that cost too much to render: on import, inside a
 * saved project and from another server. The first two tests build on each other, because the
 * second overwrites the picture and the clip that the first one left in the project. The third
 * needs just a page and a small server of its own.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import {
  click,
  ffmpeg,
  foldersIn,
  prepareChain,
  reloadSaved,
  saveProject,
  testFolder,
  timelineFileIn,
} from './helpers'

const folder = testFolder('strange-pictures')
const file = (name: string) => join(folder, name)
let app: RunningApp

const svg = (content: string, size = 'width="400" height="300"') =>
  `<svg xmlns="http://www.w3.org/2000/svg" ${size}>${content}</svg>`

/** Each group shows the one before ten times. */
const groups = Array.from({ length: 12 }, (_, i) => {
  // i runs from 0 to 11: g1 shows g0 ten times and g12 shows g11 ten times. A few kilobytes of
  // text thus ask for 10^12 rectangles in g12 alone.
  const uses = Array(10).fill(`<use href="#g${i}" x="1"/>`).join('')
  return `<g id="g${i + 1}">${uses}</g>`
})
const GROUPS = svg(`<g id="g0"><rect width="9" height="9"/></g>${groups.join('')}`)

const noise = '<feTurbulence baseFrequency=".01" numOctaves="99"/><feMorphology radius="200"/>'
/**
 * Every rectangle has a filter of its own and covers the whole picture, so 40 times 16 million
 * pixels have to be filtered.
 */
const filters = Array.from(
  { length: 40 },
  (_, i) => `<filter id="f${i}">${noise}</filter><rect width="4000" height="4000" filter="url(#f${i})"/>`,
)
const FILTERS = svg(filters.join(''), 'width="4000" height="4000"')

/**
 * It has a viewBox but no width or height, and its words follow a path that is found by a
 * reference within the drawing.
 */
const LOGO = svg(
  '<path id="p" d="M10 80Q100 0 190 80" fill="none"/><rect width="200" height="100" fill="#e33"/><text><textPath href="#p">Runder Text</textPath></text>',
  'viewBox="0 0 200 100"',
)

prepareChain(async () => {
  writeFileSync(file('Gruppen.svg'), GROUPS)
  writeFileSync(file('Filter.svg'), FILTERS)
  writeFileSync(file('Logo.svg'), LOGO)
  app = await startApp({ ...foldersIn(folder), devPage: 'editor-window' })
})

/** Width of the picture on the preview, and whether there are words on its red ground. */
const shown = () =>
  app.page.$eval('[data-preview-container] img', (element) => {
    const image = element as HTMLImageElement
    const context = new OffscreenCanvas(200, 100).getContext('2d')!
    // While the image has no width, nothing is drawn and the answer is [0, false], so the poll
    // goes on; drawImage would throw on a broken image.
    if (image.naturalWidth) context.drawImage(image, 0, 0, 200, 100)
    const { data } = context.getImageData(0, 0, 200, 100)
    // Four bytes make a pixel, so i % 4 === 0 picks the red ones. The ground has 238 there, the
    // black letters 0. Empty pixels have 0 as well, hence the look at their alpha.
    return [image.naturalWidth, data.some((red, i) => i % 4 === 0 && red < 50 && data[i + 3] === 255)]
  })

test('drawings that nobody can wait for are told and left out, and others are shown with all their words', async () => {
  const { page } = app
  await page.waitForSelector('text/Noch keine Medien')
  app.chooseFiles(['Gruppen.svg', 'Filter.svg', 'Logo.svg'].map(file))
  await click(page, 'button[title="Medien importieren"]')
  await page.waitForSelector('text/Gruppen.svg wurde nicht importiert: Die Zeichnung')
  await page.waitForSelector('text/Filter.svg wurde nicht importiert: Die Zeichnung')
  await click(page, 'button[aria-label^="Logo.svg zur Timeline"]')
  await expect.poll(shown).toEqual([2048, true])
  // The two refused drawings leave no entry behind.
  expect(await page.$$('[data-media-id]')).toHaveLength(1)
})

test('a project with such a drawing opens, says what it lacks and can be worked on', async () => {
  const { page } = app
  await saveProject(page, folder)
  const drawings = join(foldersIn(folder).projectsRoot, 'Testfilm/assets/media/images')
  const [name] = readdirSync(drawings)
  // The file keeps its name, so only its content changes for the project.
  writeFileSync(join(drawings, name!), GROUPS)
  const timeline = JSON.parse(readFileSync(timelineFileIn(folder), 'utf8'))
  // The same drawing comes in a second way, as a CSS url where a colour is expected.
  timeline.canvasSettings.backgroundColor = `url("data:image/svg+xml,${encodeURIComponent(GROUPS)}")`
  writeFileSync(timelineFileIn(folder), JSON.stringify(timeline))
  await reloadSaved(page)
  await page.waitForSelector('text/Bild konnte nicht geladen werden')
  await click(page, '[data-clip-id]')
  await page.keyboard.press('Delete')
  // Deleting the clip proves that the page still answers.
  await page.waitForFunction(() => !document.querySelector('[data-clip-id]'))
})

test('a picture of another server is shown unless it is a drawing', async () => {
  const photo = ffmpeg(
    '-f',
    'lavfi',
    '-i',
    'color=red:s=8x8',
    '-frames:v',
    '1',
    '-f',
    'image2pipe',
    '-c:v',
    'png',
    '-',
  )
  const server = createServer(({ url }, response) => {
    const isPhoto = url === '/photo'
    response.writeHead(200, { 'content-type': isPhoto ? 'image/png' : 'image/svg+xml' })
    response.end(isPhoto ? photo : LOGO)
  })
  // Port 0 lets the system choose a free one, which is known only after listening has begun.
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  const { port } = server.address() as AddressInfo
  const load = (name: string) =>
    app.page.evaluate(
      (address) =>
        new Promise((settle) => {
          const image = new Image()
          image.onload = () => settle(true)
          // A failed load settles with false instead of rejecting, so both results can be compared
          // at once.
          image.onerror = () => settle(false)
          image.src = address
        }),
      `http://127.0.0.1:${port}/${name}`,
    )
  expect([await load('photo'), await load('drawing')]).toEqual([true, false])
  server.close()
})
