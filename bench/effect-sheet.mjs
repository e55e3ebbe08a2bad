// Draws effects over one picture, at their defaults and strong, with the time each takes, and names those that come
// out unchanged or empty: `node bench/effect-sheet.mjs sheet.png [id,id*,@category …]`
import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import tailwind from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import puppeteer from 'puppeteer-core'
import { createServer } from 'vite'

const [picture = 'effect-sheet.png', effects] = process.argv.slice(2)
const root = resolve(import.meta.dirname, '..')
const server = await createServer({
  configFile: false,
  root: resolve(root, 'ui'),
  cacheDir: resolve(root, `.cache/effect-sheet-${process.pid}`),
  logLevel: 'error',
  resolve: { alias: { '@': root } },
  plugins: [react(), tailwind()],
  server: { port: 0, host: '127.0.0.1', hmr: false, watch: null, fs: { strict: false } },
})
await server.listen()
const { port } = server.httpServer.address()

const browser = await puppeteer.launch({
  executablePath: ['/usr/bin/chromium', '/usr/bin/google-chrome'].find(existsSync),
  args: ['--no-sandbox', '--use-angle=swiftshader', '--enable-unsafe-swiftshader'],
  defaultViewport: { width: 1500, height: 900 },
})
try {
  const page = await browser.newPage()
  page.on('console', (message) => {
    if (['error', 'warn'].includes(message.type())) console.log(message.text())
  })
  page.on('pageerror', (error) => console.log(error))
  const search = effects ? `?effects=${encodeURIComponent(effects)}` : ''
  await page.goto(`http://127.0.0.1:${port}/dev.html${search}#effect-sheet`)
  await page.waitForSelector('[data-done=true]', { timeout: 600_000 })
  const rows = await page.$$eval('[data-effect]', (figures) =>
    figures.map((figure) => `${figure.dataset.effect}: ${figure.textContent}`),
  )
  console.log(rows.join('\n'))
  const height = await page.$eval('[data-done]', (sheet) => Math.ceil(sheet.scrollHeight))
  await page.setViewport({ width: 1500, height })
  await page.screenshot({ path: picture })
} finally {
  await browser.close()
  await server.close()
}
