// Draws all that changes a picture, off, at its default, half and full, over photos as the preview shows them, and names
// what changes nothing: `node bench/effect-sheet.mjs FOLDER PHOTO,PHOTO [word …]`. Words are ids of effects (with all
// their sliders), sliders, looks or transitions, beginnings with a star, "@category", or Regler, Effekt, Look, Übergang.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { extname, join } from 'node:path'
import { openPage } from './effects-page.mjs'

const [folder, photos, ...words] = process.argv.slice(2)
if (!photos) throw new Error('A folder for the sheets and photos are needed')
mkdirSync(folder, { recursive: true })
const addresses = photos.split(',').map((path) => {
  const kind = extname(path) === '.png' ? 'png' : 'jpeg'
  return `data:image/${kind};base64,${readFileSync(path, 'base64')}`
})
const WIDTH = 256
const ON_A_SHEET = 6

const { browser, page, close } = await openPage('picture-sheet', 'globalThis.preview?.api')

const media = await page.evaluate(
  (addresses) =>
    Promise.all(
      addresses.map(async (url, i) => {
        const image = new Image()
        image.src = url
        await image.decode()
        const { naturalWidth: width, naturalHeight: height } = image
        return { id: `m${i}`, name: `m${i}`, type: 'image', url, width, height }
      }),
    ),
  addresses,
)
const photograph = async ({ clip, next, over, time = 1 }, i) => {
  const photo = (id, start, { props, ...changes } = {}) => ({
    // Each photo has an element of its own.
    id: `${id}${i}`,
    type: 'image',
    mediaId: `m${i}`,
    start,
    duration: 4,
    ...changes,
    props: { fitMode: 'cover', ...props },
  })
  const after = { ...photo('b', 4, next), mediaId: `m${(i + 1) % media.length}` }
  const tracks = [{ id: 't', name: 't', type: 'video', clips: [photo('a', 0, clip), after] }]
  if (over) tracks.unshift({ id: 'o', name: 'o', type: 'overlay', clips: [{ id: 'c', ...over }] })
  const state = { fps: 25, canvasWidth: 1920, canvasHeight: 1080, tracks, media }
  const box = await page.evaluate(
    async (state, time) => {
      preview.show(state)
      preview.seek(time)
      await preview.api.settle()
      await preview.onScreen()
      const { x, y, width, height } = document
        .querySelector('[data-preview-container]')
        .getBoundingClientRect()
      return { x, y, width, height }
    },
    state,
    time,
  )
  return page.screenshot({ clip: box, encoding: 'base64' })
}

/** Whether two photographs show the same, but for what scaling a picture twice does. */
const areAlike = (one, other) =>
  page.evaluate(
    async (pictures) => {
      const [first, second] = await Promise.all(
        pictures.map(async (picture) => {
          const image = new Image()
          image.src = `data:image/png;base64,${picture}`
          await image.decode()
          const context = new OffscreenCanvas(96, 54).getContext('2d')
          context.drawImage(image, 0, 0, 96, 54)
          return context.getImageData(0, 0, 96, 54).data
        }),
      )
      return first.every((code, i) => Math.abs(code - second[i]) < 12)
    },
    [one, other],
  )

const figure = (picture, label) =>
  `<figure><img src="data:image/png;base64,${picture}"><figcaption>${label}</figcaption></figure>`
const STYLE = `<style>body{margin:4px;background:#222;color:#ddd;font:12px sans-serif;display:flex;flex-wrap:wrap;gap:8px}
section{display:grid;gap:2px;align-content:start}section.off{width:100%}h2{margin:0;font-size:13px;grid-column:1/-1}figure{margin:0;width:${WIDTH}px}img{width:100%;display:block}</style>`

try {
  await page.setViewport({ width: 2 * WIDTH, height: 2 * WIDTH * (9 / 16) })
  const subjects = await page.evaluate((words) => subjectsOf(words), words)
  const off = []
  for (const i of media.keys()) off.push(await photograph({}, i))
  const plain = off.map((picture) => figure(picture, 'aus')).join('')
  for (let from = 0; from < subjects.length; from += ON_A_SHEET) {
    const shown = subjects.slice(from, from + ON_A_SHEET)
    const sections = []
    for (const { kind, id, name, shots } of shown) {
      const cells = []
      for (const i of media.keys())
        for (const shot of shots) {
          const picture = await photograph(shot, i)
          if (await areAlike(picture, off[i]))
            console.log(`${kind} ${name} (${id}), ${shot.label}: unchanged`)
          cells.push(figure(picture, shot.label))
        }
      const columns = `grid-template-columns:repeat(${shots.length},auto)`
      sections.push(
        `<section style="${columns}"><h2>${kind}: ${name} (${id})</h2>${cells.join('')}</section>`,
      )
    }
    const first = `<section class="off" style="grid-template-columns:repeat(${media.length},${WIDTH}px)">${plain}</section>`
    const sheet = await browser.newPage()
    await sheet.setViewport({ width: 6 * WIDTH + 32, height: 300 })
    await sheet.setContent(STYLE + first + sections.join(''))
    const number = String(from / ON_A_SHEET + 1).padStart(2, '0')
    const file = join(folder, `${number}-${shown[0].id}.png`)
    writeFileSync(file, await sheet.screenshot({ fullPage: true }))
    await sheet.close()
    console.log(file)
  }
} finally {
  await close()
}
