// Draws all that changes a picture, off, at its default, half and full, over photos as the preview shows them:
// `node bench/effect-sheet.mjs FOLDER PHOTO,PHOTO [word …]`. Words are ids of effects (with all their sliders), sliders,
// looks or transitions, beginnings with a star, "@category", or Regler, Effekt, Look, Übergang.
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
const [WIDTH, HEIGHT] = [1920, 1080]
/** Of the preview while it is photographed. */
const SEEN = 960
const ON_A_SHEET = 10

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
const photo = (id, i, { props, ...changes } = {}) => ({
  id,
  type: 'image',
  mediaId: `m${i}`,
  start: 0,
  duration: 4,
  ...changes,
  props,
})

/** A part of the preview, from its upper left corner. */
async function photograph(tracks, time = 1, [wide, high] = [1, 1]) {
  const state = {
    fps: 25,
    canvasWidth: WIDTH,
    canvasHeight: HEIGHT,
    media,
    tracks: tracks.map((clips, i) => ({
      id: `t${i}`,
      name: `t${i}`,
      type: clips[0].type === 'effect' ? 'overlay' : 'video',
      clips,
    })),
  }
  const { x, y, width, height } = await page.evaluate(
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
  const clip = { x, y, width: width * wide, height: height * high }
  // Else the page has another size for a moment, and the preview with it.
  return page.screenshot({ clip, encoding: 'base64', captureBeyondViewport: false })
}

/** A column for each setting, a row for each photo, all of them clips of one frame. */
function allAtOnce(shots) {
  const across = Math.max(4, shots.length, media.length)
  const place = (k, side) => ((k + 0.5) / across - 0.5) * side
  const clips = media.flatMap((_, i) =>
    shots.map(({ clip = {} }, k) => {
      const props = { ...clip.props, scale: 100 / across, posX: place(k, WIDTH), posY: place(i, HEIGHT) }
      return [photo(`p${i}-${k}`, i, { ...clip, props })]
    }),
  )
  return photograph(clips, 1, [shots.length / across, media.length / across])
}

/** What belongs to the frame, at several moments of one photo, and of the next one after it. */
async function oneByOne(shots) {
  const pictures = []
  for (const { clip, next, over, time } of shots) {
    const film = [photo('a', 0, clip), photo('b', 1 % media.length, { ...next, start: 4 })]
    pictures.push(await photograph(over ? [[{ id: 'o', ...over }], film] : [film], time))
  }
  return pictures
}

const STYLE = `<style>body{margin:4px;background:#222;color:#ddd;font:12px sans-serif;display:flex;flex-wrap:wrap;gap:8px}
section{width:${SEEN * 0.8}px}h2{margin:0;font-size:13px}p{margin:0;display:flex}span{flex:1}img{display:block;width:100%}div{display:flex}</style>`

try {
  await page.setViewport({ width: SEEN, height: (SEEN * 9) / 16 })
  const subjects = await page.evaluate((words) => subjectsOf(words), words)
  for (let from = 0; from < subjects.length; from += ON_A_SHEET) {
    const shown = subjects.slice(from, from + ON_A_SHEET)
    const sections = []
    for (const { kind, id, name, shots } of shown) {
      const isOfFrame = shots.some(({ over, next }) => over || next)
      const settings = isOfFrame ? shots : [{ label: 'aus' }, ...shots]
      const pictures = isOfFrame ? await oneByOne(settings) : [await allAtOnce(settings)]
      const images = pictures.map((picture) => `<span><img src="data:image/png;base64,${picture}"></span>`)
      const width = isOfFrame ? 100 : 25 * Math.min(4, settings.length)
      const labels = settings.map(({ label }) => `<span>${label}</span>`)
      sections.push(
        `<section><h2>${kind}: ${name} (${id})</h2><p style="width:${width}%">${labels.join('')}</p><div style="width:${width}%">${images.join('')}</div></section>`,
      )
    }
    const sheet = await browser.newPage()
    await sheet.setViewport({ width: SEEN * 1.6 + 24, height: 300 })
    await sheet.setContent(STYLE + sections.join(''))
    const number = String(from / ON_A_SHEET + 1).padStart(2, '0')
    const file = join(folder, `${number}-${shown[0].id}.png`)
    writeFileSync(file, await sheet.screenshot({ fullPage: true }))
    await sheet.close()
    console.log(file)
  }
} finally {
  await close()
}
