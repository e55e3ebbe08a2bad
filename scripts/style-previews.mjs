// Draws the pictures of the video styles: `node scripts/style-previews.mjs [id …]`. `style-pictures`
// beside this says how each is drawn.
import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import puppeteer from 'puppeteer-core'
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { runnerImport } from 'vite'

const root = resolve(import.meta.dirname, '..')
/**
 * Vite compiles the file on the way, so plain Node can use TypeScript and JSX, and `@` leads to
 * the root as in the imports of the app.
 */
const load = async (file) =>
  (await runnerImport(resolve(root, file), { resolve: { alias: { '@': root } } })).module
const { VIDEO_STYLES } = await load('common/generation/styles/index.ts')
const { StyleScene } = await load('scripts/style-pictures/StyleScene.tsx')

// Twice the size of a tile.
const [WIDTH, HEIGHT] = [400, 225]
const folder = resolve(root, 'resources/public/style-previews')
/**
 * Without ids the set is empty and every style is drawn.
 */
const wanted = new Set(process.argv.slice(2))

mkdirSync(folder, { recursive: true })
/**
 * The variable wins over the search; without it, execFileSync throws if `which` finds no chromium.
 */
const browser = await puppeteer.launch({
  executablePath:
    process.env.ZRQ_CHROMIUM ?? execFileSync('which', ['chromium'], { encoding: 'utf8' }).trim(),
  args: ['--no-sandbox'],
})
const page = await browser.newPage()
await page.setViewport({ width: WIDTH, height: HEIGHT })
for (const style of VIDEO_STYLES) {
  if (wanted.size > 0 && !wanted.has(style.id)) continue
  const drawing = renderToStaticMarkup(createElement(StyleScene, { style, uid: style.id }))
  // The drawing fills the viewport edge to edge, since the screenshot takes the viewport and not
  // the SVG alone. The id of a style also names its file, so a new run replaces the old picture.
  await page.setContent(`<style>body{margin:0}svg{display:block;width:100vw;height:100vh}</style>${drawing}`)
  const picture = await page.screenshot({ type: 'webp', quality: 80 })
  writeFileSync(resolve(folder, `${style.id}.webp`), picture)
}
await browser.close()
