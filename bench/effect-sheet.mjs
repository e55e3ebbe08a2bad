// Draws effects over one picture, at their defaults and strong, with the time each takes, and names those that come
// out unchanged or empty: `node bench/effect-sheet.mjs sheet.png [id,id*,@category …]`
import { openEffects } from './effects-page.mjs'

const [picture = 'effect-sheet.png', effects] = process.argv.slice(2)
const { page, close } = await openEffects(effects)
try {
  const rows = await page.$$eval('[data-effect]', (figures) =>
    figures.map((figure) => `${figure.dataset.effect}: ${figure.textContent}`),
  )
  console.log(rows.join('\n'))
  const height = await page.$eval('[data-done]', (sheet) => Math.ceil(sheet.scrollHeight))
  await page.setViewport({ width: 1500, height })
  await page.screenshot({ path: picture })
} finally {
  await close()
}
