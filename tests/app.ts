import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import puppeteer, { type Browser, type ClickOptions, type ElementHandle, type Page } from 'puppeteer-core'
import { builtApp } from './build'
import { PATIENCE } from './patience'
import { signIn } from './signIn'

interface StartOptions {
  /** Opens `<name>.dev.tsx` instead of the application's first page. */
  devPage?: string
  /** Start again with the folders of an earlier start. */
  userData?: string
  projectsRoot?: string
  env?: NodeJS.ProcessEnv
  /** Opens a window that people would see, on a screen of its own: some faults show only there. */
  isSeen?: boolean
  /** Show the host's output in the test's. */
  verbose?: boolean
}

export interface RunningApp {
  page: Page
  browser: Browser
  host: ChildProcess
  userData: string
  projectsRoot: string
  /** The screen's name, of a window that is seen. */
  display: string
  /** The host's output so far. */
  output(): string
  /** Passes the sign-in screen, with an account of the user-data folder. */
  signIn(): Promise<void>
  /** The next file dialog answers with these paths. */
  chooseFiles(paths: string[]): void
  /** Quits as a user does; fails when a child process outlives the host. */
  stop(): Promise<void>
  /** Ends as in a power cut. */
  crash(): Promise<void>
}

/** Every application that this file of tests has started. */
const started = new Set<RunningApp>()

/** Each of them ends, also when another one fails to. */
export async function stopAll() {
  const ends = await Promise.allSettled([...started].map((app) => app.stop()))
  for (const end of ends) if (end.status === 'rejected') throw end.reason
}

export const SCREEN = { width: 1920, height: 1080 }

async function openScreen() {
  const size = `${SCREEN.width}x${SCREEN.height}x24`
  const screen = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', size, '-nolisten', 'tcp'])
  const number = await new Promise((resolve, fail) => {
    screen.once('error', fail)
    screen.stdout.once('data', (text) => resolve(String(text).trim()))
  })
  return { display: `:${number}`, close: () => screen.kill() }
}

export async function startApp(options: StartOptions = {}): Promise<RunningApp> {
  const build = process.env.ZRQ_TEST_BUILD ?? builtApp()
  const folder = mkdtempSync(join(tmpdir(), 'zerquill-test-'))
  const userData = options.userData ?? join(folder, 'user-data')
  const projectsRoot = options.projectsRoot ?? join(folder, 'projects')

  const screen = options.isSeen ? await openScreen() : null
  const host = spawn(process.execPath, [resolve(build, 'host/main.js')], {
    env: {
      ...process.env,
      ZRQ_TEST: '1',
      ZRQ_HEADLESS: '1',
      ZRQ_USER_DATA: userData,
      ZRQ_PROJECTS_ROOT: projectsRoot,
      ZRQ_OAUTH_PORT: '0',
      // Several tests share the machine.
      ZRQ_CORES: '4',
      ZRQ_START_PAGE: options.devPage ? `/dev.html#${options.devPage}` : '/',
      ...(screen && { ZRQ_HEADLESS: '', DISPLAY: screen.display }),
      ...options.env,
    },
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  })
  let output = ''
  for (const stream of [host.stdout, host.stderr]) {
    stream?.on('data', (chunk) => {
      output += chunk
      if (options.verbose) process.stdout.write(chunk)
    })
  }
  const open = async () => {
    await new Promise<void>((ready, fail) => {
      const timer = setTimeout(() => fail(new Error(`The host did not start:\n${output}`)), PATIENCE)
      host.once('exit', (code) => fail(new Error(`The host ended with ${code}:\n${output}`)))
      host.on('message', (message: { kind: string }) => {
        if (message.kind !== 'ready') return
        clearTimeout(timer)
        ready()
      })
    })
    const [port] = readFileSync(join(userData, 'browser', 'DevToolsActivePort'), 'utf8').split('\n')
    const browser = await puppeteer.connect({
      browserURL: `http://127.0.0.1:${port}`,
      defaultViewport: null,
      // Each test has its own limits; this one would end the longest of them early.
      protocolTimeout: 0,
      // Listening to all traffic repeats every file that crosses to the host.
      networkEnabled: false,
    })
    // A window that has just opened may not be listed yet.
    const window = await browser.waitForTarget((target) => target.type() === 'page', { timeout: PATIENCE })
    const page = await window.page()
    if (!page) throw new Error('The application shows no window')
    return { browser, page }
  }
  const { browser, page } = await open().catch((error) => {
    host.kill()
    screen?.close()
    throw error
  })
  page.setDefaultTimeout(PATIENCE)
  // Nobody sees its spinners turn, and drawing them without a graphics card costs a core.
  if (!options.isSeen) await page.emulateMediaFeatures([{ name: 'prefers-reduced-motion', value: 'reduce' }])
  waitForWhatIsUsed(page)
  photographAsItIs(page)

  const app: RunningApp = {
    page,
    browser,
    host,
    userData,
    projectsRoot,
    display: screen?.display ?? '',
    output: () => output,
    signIn: () => signIn(page),
    chooseFiles: (paths) => void host.send({ kind: 'chooseFiles', paths }),
    async stop() {
      started.delete(app)
      const children = descendants(host.pid!)
      await browser.disconnect()
      if (host.exitCode === null && host.signalCode === null) {
        const ended = new Promise((resolve) => host.once('exit', resolve))
        host.kill('SIGTERM')
        await ended
      }
      const left = await stillRunning(children)
      screen?.close()
      for (const { pid } of left) process.kill(pid, 'SIGKILL')
      if (!options.userData || options.projectsRoot)
        rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
      if (left.length > 0) throw new Error(`Outlived the host: ${left.map(({ name }) => name).join(', ')}`)
    },
    async crash() {
      const ended = new Promise((resolve) => host.once('exit', resolve))
      host.kill('SIGKILL')
      await ended
      await app.stop()
    },
  }
  started.add(app)
  return app
}

/** Until it stands still, where it can be used: a panel may slide in, and what loads pushes the rest along. */
export const untilAtRest = (element: ElementHandle) =>
  element.evaluate(
    (target, patience) =>
      new Promise<void>((settle) => {
        const since = Date.now()
        const isShut = () => (target as Element).closest('[inert]') !== null && Date.now() - since < patience
        const isSliding = () =>
          document.getAnimations().some((one) => {
            const moved = one instanceof CSSTransition ? (one.effect as KeyframeEffect).target : null
            return moved?.contains(target as Element)
          })
        let before = ''
        const look = () => {
          const now = JSON.stringify((target as Element).getBoundingClientRect())
          if (now === before && !isShut() && !isSliding()) return settle()
          before = now
          requestAnimationFrame(look)
        }
        look()
        // Hidden pages have no frames, and some things never rest.
        const giveUp = () => (isShut() ? setTimeout(giveUp, 500) : settle())
        setTimeout(giveUp, 2000)
      }),
    PATIENCE,
  )

/** Fails when it is elsewhere once the pointer comes: what loads may push it along meanwhile. */
async function press(element: ElementHandle, options?: ClickOptions) {
  const pointer = await element.evaluateHandle((target) => {
    const found = { isBeside: false }
    const look = ({ clientX: x, clientY: y }: PointerEvent) => {
      const { left, right, top, bottom } = (target as Element).getBoundingClientRect()
      found.isBeside = x < left - 1 || x > right + 1 || y < top - 1 || y > bottom + 1
    }
    addEventListener('pointerdown', look, { capture: true, once: true })
    return found
  })
  await element.click(options)
  // A page that was left by it can't tell any more.
  const isBeside = await pointer.evaluate((found) => found.isBeside).catch(() => false)
  if (isBeside) throw new Error('It has moved away from the pointer')
}

/** What a step needs may be on its way, and move or be drawn anew before the click reaches it: then that is clicked. */
export async function click(page: Page, selector: string, options?: ClickOptions) {
  for (const since = Date.now(); ; ) {
    const element = (await page.waitForSelector(selector))!
    await untilAtRest(element)
    const failure = await press(element, options).then(
      () => null,
      (error: Error) => error,
    )
    if (!failure) return
    if (!/not clickable|detached|moved away/.test(failure.message) || Date.now() - since > PATIENCE)
      throw failure
  }
}

/** By itself a photograph of a part makes the window tiny for a moment: what measures it may be caught like that. */
function photographAsItIs(page: Page) {
  const photograph = page.screenshot.bind(page) as (options: object) => Promise<never>
  page.screenshot = (options = {}) => photograph({ captureBeyondViewport: false, ...options })
}

/** What a step needs may still be on its way; by itself the page only looks once. */
function waitForWhatIsUsed(page: Page) {
  page.click = (selector, options) => click(page, selector, options)
  for (const step of ['focus', 'hover', 'type'] as const) {
    const take = page[step].bind(page) as (selector: string, ...more: unknown[]) => Promise<void>
    const patient = async (selector: string, ...more: unknown[]) => {
      const element = await page.waitForSelector(selector)
      if (step === 'hover') await untilAtRest(element!)
      await take(selector, ...more)
    }
    Object.assign(page, { [step]: patient })
  }
  // By itself it asks in every frame, and the page draws all of them.
  const wait = page.waitForFunction.bind(page) as (
    check: unknown,
    options: object,
    ...more: unknown[]
  ) => unknown
  Object.assign(page, {
    waitForFunction: (check: unknown, options?: object, ...more: unknown[]) =>
      wait(check, { polling: 100, ...options }, ...more),
  })
}

interface ProcessInfo {
  pid: number
  parent: number
  name: string
  started: string
}

function processes(): ProcessInfo[] {
  const found: ProcessInfo[] = []
  for (const entry of readdirSync('/proc')) {
    if (!/^\d+$/.test(entry)) continue
    try {
      const stat = readFileSync(`/proc/${entry}/stat`, 'utf8')
      const name = stat.slice(stat.indexOf('(') + 1, stat.lastIndexOf(')'))
      const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ')
      if (fields[0] !== 'Z')
        found.push({ pid: Number(entry), parent: Number(fields[1]), name, started: fields[19]! })
    } catch {
      // ended while we looked
    }
  }
  return found
}

function descendants(root: number): ProcessInfo[] {
  const all = processes()
  const found: ProcessInfo[] = []
  const visit = (pid: number) => {
    for (const child of all.filter(({ parent }) => parent === pid)) {
      found.push(child)
      visit(child.pid)
    }
  }
  visit(root)
  return found
}

/** Ended hosts may leave their children a moment to follow, on a busy machine a long one. */
async function stillRunning(children: ProcessInfo[]): Promise<ProcessInfo[]> {
  for (let attempt = 0; ; attempt++) {
    const now = processes()
    const left = children.filter((child) =>
      now.some(({ pid, started }) => pid === child.pid && started === child.started),
    )
    if (left.length === 0 || attempt === 600) return left
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
}
