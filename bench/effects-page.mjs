// A development page in a browser of its own without a graphics card.
import { existsSync, rmSync } from 'node:fs'
import { resolve } from 'node:path'
import tailwind from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import puppeteer from 'puppeteer-core'
import { build, preview } from 'vite'

/** Opens `<name>.dev.tsx` and waits until it offers something by the name `offered`. */
export async function openPage(name, offered, { switches = [] } = {}) {
  const root = resolve(import.meta.dirname, '..')
  const outDir = resolve(root, `.cache/effects-page-${process.pid}`)
  const shared = { configFile: false, root: resolve(root, 'ui'), logLevel: 'error' }
  const output = { outDir, emptyOutDir: true, minify: false, target: 'esnext' }
  await build({
    ...shared,
    resolve: { alias: { '@': root } },
    plugins: [react(), tailwind()],
    build: { ...output, rollupOptions: { input: resolve(root, 'ui/dev.html') } },
  })
  const server = await preview({ ...shared, build: output, preview: { port: 0, host: '127.0.0.1' } })
  const { port } = server.httpServer.address()
  const browser = await puppeteer.launch({
    executablePath: ['/usr/bin/chromium', '/usr/bin/google-chrome'].find(existsSync),
    args: [
      '--no-sandbox',
      '--use-angle=swiftshader',
      '--enable-unsafe-swiftshader',
      '--enable-blink-features=CanvasDrawElement',
      ...switches,
    ],
    defaultViewport: { width: 480, height: 270 },
    protocolTimeout: 600_000,
  })
  const close = async () => {
    await browser.close()
    await server.close()
    rmSync(outDir, { recursive: true, force: true })
  }
  try {
    const page = await browser.newPage()
    page.on('console', (message) => {
      const text = message.text()
      if (['error', 'warn'].includes(message.type()) && !/willReadFrequently|ReadPixels|load|font/.test(text))
        console.log(text)
    })
    const failure = new Promise((_, reject) => page.once('pageerror', reject))
    await page.goto(`http://127.0.0.1:${port}/dev.html#${name}`)
    await Promise.race([page.waitForFunction(offered, { timeout: 120_000 }), failure])
    return { browser, page, close }
  } catch (error) {
    await close()
    throw error
  }
}
