// The page that draws effects, in a browser of its own without a graphics card.
import { existsSync, rmSync } from 'node:fs'
import { resolve } from 'node:path'
import tailwind from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import puppeteer from 'puppeteer-core'
import { createServer } from 'vite'

export async function openEffects(effects, { switches = [] } = {}) {
  const root = resolve(import.meta.dirname, '..')
  const cacheDir = resolve(root, `.cache/effect-sheet-${process.pid}`)
  const server = await createServer({
    configFile: false,
    root: resolve(root, 'ui'),
    cacheDir,
    logLevel: 'error',
    resolve: { alias: { '@': root } },
    plugins: [react(), tailwind()],
    server: { port: 0, host: '127.0.0.1', hmr: false, watch: null, fs: { strict: false } },
  })
  await server.listen()
  const { port } = server.httpServer.address()
  const browser = await puppeteer.launch({
    executablePath: ['/usr/bin/chromium', '/usr/bin/google-chrome'].find(existsSync),
    args: ['--no-sandbox', '--use-angle=swiftshader', '--enable-unsafe-swiftshader', ...switches],
    defaultViewport: { width: 1500, height: 900 },
    protocolTimeout: 600_000,
  })
  const page = await browser.newPage()
  page.on('console', (message) => {
    const text = message.text()
    if (['error', 'warn'].includes(message.type()) && !/willReadFrequently|ReadPixels|404/.test(text))
      console.log(text)
  })
  const failure = new Promise((_, reject) => page.once('pageerror', reject))
  const search = effects ? `?effects=${encodeURIComponent(effects)}` : ''
  await page.goto(`http://127.0.0.1:${port}/dev.html${search}#effect-sheet`)
  const close = async () => {
    await browser.close()
    await server.close()
    rmSync(cacheDir, { recursive: true, force: true })
  }
  try {
    await Promise.race([page.waitForSelector('[data-done=true]', { timeout: 600_000 }), failure])
  } catch (error) {
    await close()
    throw error
  }
  return { browser, page, close }
}
