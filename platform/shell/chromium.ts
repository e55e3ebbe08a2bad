import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { delimiter, join } from 'node:path'
import puppeteer, { type Browser, type CDPSession, type Page } from 'puppeteer-core'
import { BLANK_PATH, COOKIE, HOST_NAME, ORIGIN, startOrigin } from './origin'
import type { Shell, ShellOptions, ShellWindow, WindowOptions } from './types'

export function findChromium(): string | null {
  if (process.env.ZRQ_CHROMIUM) return process.env.ZRQ_CHROMIUM
  const folders = (process.env.PATH ?? '').split(delimiter)
  for (const name of ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']) {
    for (const folder of folders) if (existsSync(join(folder, name))) return join(folder, name)
  }
  return null
}

export async function startShell(options: ShellOptions): Promise<Shell> {
  const executablePath = findChromium()
  if (!executablePath) throw new Error('Chromium was not found on the search path')
  const secret = randomBytes(24).toString('base64url')
  const origin = await startOrigin(options.pagesDir, secret)
  await mkdir(options.profileDir, { recursive: true })

  const browser = await puppeteer.launch({
    executablePath,
    pipe: true,
    networkEnabled: false,
    headless: options.headless,
    userDataDir: options.profileDir,
    defaultViewport: null,
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
    ignoreDefaultArgs: ['--enable-automation', '--disable-extensions'],
    env: { ...process.env, GTK_THEME: 'Adwaita:dark', ...options.env },
    args: [
      `--app=${ORIGIN}${BLANK_PATH}`,
      `--host-resolver-rules=MAP ${HOST_NAME}:80 127.0.0.1:${origin.port}`,
      '--test-type',
      '--disable-quic',
      '--disable-sync',
      '--accept-lang=de-DE',
      '--use-angle=swiftshader',
      '--enable-unsafe-swiftshader',
      '--autoplay-policy=no-user-gesture-required',
      '--js-flags=--max-old-space-size=4096',
      ...(options.headless ? ['--screen-info={1920x1080}'] : []),
      ...(options.debugPort ? ['--remote-debugging-port=0'] : []),
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      ...(options.extraArgs ?? []),
    ],
  })

  await browser.setCookie({
    name: COOKIE,
    value: secret,
    domain: HOST_NAME,
    path: '/',
    httpOnly: true,
    sameSite: 'Strict',
    expires: -1,
    secure: false,
  })

  let firstPage: Page | undefined = (await browser.pages())[0]
  return {
    origin: ORIGIN,
    route: origin.route,
    onSocket: origin.onSocket,
    async openWindow(window) {
      const page = firstPage ?? (await openFurtherPage(browser))
      firstPage = undefined
      return createWindow(page, options.pageScript, window)
    },
    async stop() {
      await browser.close().catch(() => browser.process()?.kill('SIGKILL'))
      await origin.close()
    },
    onStopped: (listener) => void browser.on('disconnected', listener),
  }
}

async function openFurtherPage(browser: Browser): Promise<Page> {
  const [opener] = await browser.pages()
  if (!opener) throw new Error('No window is open')
  const target = browser.waitForTarget((candidate) => candidate.url().endsWith(`${BLANK_PATH}?further`))
  await opener.evaluate(
    (url) => void window.open(url, '_blank', 'popup,noopener,width=1366,height=768'),
    `${BLANK_PATH}?further`,
  )
  const page = await (await target).page()
  if (!page) throw new Error('The new window has no page')
  return page
}

async function createWindow(page: Page, pageScript: string, options: WindowOptions): Promise<ShellWindow> {
  const session: CDPSession = await page.createCDPSession()
  await session.send('Page.enable')
  // Only our own top frame gets the bridge, never an embedded or foreign page.
  await session.send('Page.addScriptToEvaluateOnNewDocument', {
    source: `if (self === top && location.origin === ${JSON.stringify(ORIGIN)} && location.pathname !== ${JSON.stringify(BLANK_PATH)}) {${pageScript}\n}`,
  })
  const { windowId } = await session.send('Browser.getWindowForTarget')
  await session.send('Browser.setWindowBounds', {
    windowId,
    bounds: { width: options.width, height: options.height },
  })
  const load = async (path: string) => {
    await session.send('Page.navigate', { url: new URL(path, ORIGIN).href })
  }
  await load(options.path)
  return {
    page,
    get closed() {
      return page.isClosed()
    },
    load,
    focus: () => page.bringToFront(),
    close: () => page.close({ runBeforeUnload: false }),
    onClosed: (listener) => void page.once('close', listener),
  }
}
