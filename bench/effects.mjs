// Times the everyday effects as an export draws them, without a graphics card: `node bench/effects.mjs [id[+id…] …]`.
// Beside the time for a frame stands the work of all cores: several windows draw a film at once and share them.
import { openPage } from './effects-page.mjs'

const EVERYDAY = [
  ['gaussianBlur', { radius: 20 }],
  ['blur'],
  ['brightnessContrast', { brightness: 10, contrast: 10 }],
  ['brightness'],
  ['contrast'],
  ['saturation', { saturation: 30 }],
  ['exposure', { exposure: 0.5 }],
  ['temperature', { temperature: 30 }],
  ['highlightsShadows', { shadows: 30 }],
  ['hue-saturation', { masterHue: 20 }],
  ['colorBalance', { midR: 10 }],
  ['liftGammaGain', { lift: [0.05, 0, 0], gamma: [1.1, 1, 1] }],
  [
    'curves',
    {
      masterPoints: [
        { x: 0, y: 0 },
        { x: 0.5, y: 0.6 },
        { x: 1, y: 1 },
      ],
    },
  ],
  ['levels', { gamma: 1.2 }],
  ['hueCurves', { hueVsSat: [1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0] }],
  ['hslSecondary', { hueShift: 20 }],
  ['grayscale'],
  ['sepia'],
  ['invert'],
  ['vignette'],
  ['sharpen', { amount: 50 }],
  ['glow'],
  ['grain'],
  ['dropShadow'],
  ['ultraKey'],
].map((effect) => [effect])
const COLOURS = ['exposure', 'brightnessContrast', 'saturation', 'temperature'].map((id) => [id])

const asked = process.argv
  .slice(2)
  .map((stack) => stack.split('+').map((id) => EVERYDAY.find(([[known]]) => known === id)?.[0] ?? [id]))
const stacks = asked.length ? asked : [...EVERYDAY, COLOURS]
const { browser, page, close } = await openPage('effect-sheet', 'globalThis.effects', {
  switches: ['--disable-gpu'],
})
const session = await browser.target().createCDPSession()
const work = async () => {
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime * 1000, 0)
}

/** Milliseconds of several frames, each shown on a canvas as the film's page does. */
const timesOf = (stack, width, height, count) =>
  page.evaluate(
    (stack, width, height, count) => {
      const { renderClipEffects, effect, frame, testPicture } = globalThis.effects
      const drawing = testPicture(width, height)
      const source = document.createElement('canvas')
      const shown = document.createElement('canvas')
      for (const canvas of [source, shown]) Object.assign(canvas, { width, height })
      const film = source.getContext('2d')
      const context = shown.getContext('2d')
      const instances = stack.map(([id, params], order) => effect(id, params, { order }))
      return Array.from({ length: count }, (_, i) => {
        film.drawImage(drawing, 0, 0)
        film.fillRect(i, 0, 1, 1)
        film.getImageData(0, 0, 1, 1)
        const started = performance.now()
        const { picture } = renderClipEffects(source, instances, {
          ...frame,
          time: i / 25,
          scale: height / 1080,
        })
        context.clearRect(0, 0, width, height)
        context.drawImage(picture, 0, 0)
        context.getImageData(0, 0, 1, 1)
        return performance.now() - started
      })
    },
    stack,
    width,
    height,
    count,
  )

try {
  console.log('milliseconds a frame (work of all cores)'.padEnd(44), '1920 × 1080'.padEnd(16), '960 × 540')
  for (const stack of stacks) {
    const cells = []
    for (const [width, height] of [
      [1920, 1080],
      [960, 540],
    ]) {
      await timesOf(stack, width, height, 2)
      const before = await work()
      const times = (await timesOf(stack, width, height, 8)).sort((a, b) => a - b)
      const spent = (await work()) - before
      cells.push(`${times[3].toFixed(1)} (${(spent / 8).toFixed(0)})`.padEnd(16))
    }
    console.log(
      stack
        .map(([id]) => id)
        .join(' + ')
        .padEnd(44),
      ...cells,
    )
  }
} finally {
  await close()
}
