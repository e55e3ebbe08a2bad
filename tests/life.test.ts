/*
 * Runs the built application as real processes and checks what remains when its pages, its window,
 * its browser or all of it end. Tests act from inside through `app.page` and from outside by
 * signals, HTTP calls or a second start, then read what is left: logs, the exit code of
 * `app.host`, `localStorage` or a project file. Most ends are raced, so `until` or a poll waits
 * for the sign that a step has happened before the next one is taken. A test that starts the
 * application twice gives both starts the same `userData` and `projectsRoot`, because what has to
 * last lies there.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { prepareTests, pressKeys } from './helpers'
import { PATIENCE } from './patience'

prepareTests()

/**
 * The browser itself is asked over the DevTools protocol, and the ids it gives are process ids of
 * the system, fit for signals. It has to be alive to answer, so ask before anything is killed.
 */
const processesOf = async (app: RunningApp, kind: 'browser' | 'renderer') => {
  const session = await app.browser.target().createCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  return processInfo.filter(({ type }) => type === kind).map(({ id }) => id)
}

/**
 * Calls `look` about every 20 ms and hands back its first truthy result. 0, an empty string and
 * `false` all mean "not yet". An error thrown by `look` ends the wait at once, so looks that may
 * fail have to catch for themselves. The deadline is checked only between two looks; one that
 * hangs is not cut short.
 */
const until = async <T>(look: () => Promise<T | undefined | false> | T | undefined | false): Promise<T> => {
  for (const end = Date.now() + PATIENCE; Date.now() < end; ) {
    const found = await look()
    if (found) return found
    await new Promise((again) => setTimeout(again, 20))
  }
  throw new Error('It did not happen')
}

// A page that asks for nothing by itself.
const QUIET = { env: { ZRQ_START_PAGE: '/dev.html' } }

test('a dead page leaves its last words and can be loaded again', async () => {
  const app = await startApp(QUIET)
  // Until then it asks which settings hold.
  await app.page.waitForSelector('#root > *')
  // These two calls are what the crash log has to name later as last action and last heartbeat.
  // The promise of `exists` is returned so that `evaluate` waits for it; the kill below then
  // cannot overtake it.
  await app.page.evaluate(() => {
    console.error('letzte Worte')
    desktopApi!.diagAPI.heartbeat('waveform: clip')
    return desktopApi!.fs.exists('/tmp')
  })
  // SIGKILL cannot be caught, so the page gets no chance to write anything itself: what the logs
  // hold must have been known outside it before.
  for (const pid of await processesOf(app, 'renderer')) process.kill(pid, 'SIGKILL')

  // The message is a page of its own here, so it is looked for among all pages of the browser, not
  // inside the dead one.
  const dialog = await until(async () => {
    for (const page of await app.browser.pages()) if (page.url().includes('dialog.html')) return page
  })
  await dialog.waitForSelector('button')
  expect(await dialog.$eval('[role=dialog]', (card) => card.textContent)).toContain(
    'Das Fenster hat sich unerwartet beendet.',
  )
  // Without `trimEnd` the closing line break would count as one more, empty line and spoil the
  // length below.
  const lines = readFileSync(join(app.userData, 'renderer-crashes.log'), 'utf8').trimEnd().split('\n')
  expect(lines).toHaveLength(6)
  expect(lines[1]).toMatch(/lastAction=fs:exists \(\d+ms ago\)/)
  expect(lines[2]).toMatch(/lastRenderer=waveform: clip \(\d+ms ago\)/)
  expect(readFileSync(join(app.userData, 'videotrack-crashes.log'), 'utf8')).toContain('reason=killed')
  expect(readFileSync(join(app.userData, 'renderer-console.log'), 'utf8')).toMatch(/ERROR letzte Worte/)

  // Its page may be gone before it has answered that it was clicked.
  await (await dialog.$$('button'))[0]!.click().catch(() => {})
  // The page is searched for anew instead of trusting `app.page`. One that is dead or just loading
  // rejects `evaluate`; that counts as not alive, and the search goes on.
  const again = await until(async () => {
    for (const page of await app.browser.pages()) {
      const alive = await page.evaluate(() => globalThis.desktopApi?.isDesktop === true).catch(() => false)
      if (alive) return page
    }
  })
  expect((await again.evaluate(() => desktopApi!.system.getInfo())).userDataPath).toBe(app.userData)
  await app.stop()
})

test('a second start hands over to the first and ends', async () => {
  const app = await startApp()
  // The second start gets the user data folder of the running one. `spawnSync` blocks until that
  // process has ended, so its status and its whole error output are there on the next line.
  const second = spawnSync(process.execPath, [resolve(process.env.ZRQ_TEST_BUILD!, 'host/main.js')], {
    env: { ...process.env, ZRQ_USER_DATA: app.userData, ZRQ_HEADLESS: '1' },
    encoding: 'utf8',
  })
  expect(second.status).toBe(0)
  expect(second.stderr.trim().split('\n')).toEqual([
    '[Main] Another instance of this app is already running — exiting.',
    '[Main] Its window has been focused instead. If you cannot see one,',
    `[Main] end that instance with: kill ${app.host.pid}`,
  ])
  await app.stop()
})

test('a sign-in in the browser comes back to the page that waits for it', async () => {
  const app = await startApp()
  // The address is known only from the application's output. The group catches everything up to
  // the next space, and `call` appends its paths to that.
  const listener = await until(() => /listening on (http:\S+)/.exec(app.output())?.[1])
  // Left pending on purpose: it can settle only through the calls further down.
  const waiting = app.page.evaluate(() => desktopApi!.waitForOAuthCode({ state: 's1', timeoutMs: 120_000 }))
  const call = async (path: string) => {
    const answer = await fetch(listener + path)
    return [answer.status, await answer.text()] as const
  }
  // A code with another state is answered politely but must not reach the waiting page. If it did,
  // `code` would become "fremd" and the poll at the end would never see "abc".
  expect(await call('/oauth/callback?code=fremd&state=s2')).toEqual([
    200,
    expect.stringContaining('Authorization Successful'),
  ])
  // The error arrives as `<b>no` once decoded and has to be escaped before it stands in the
  // answer.
  const refused = (await call('/oauth/callback?error=%3Cb%3Eno&state=s9'))[1]
  expect(refused).toContain('&lt;b&gt;no')
  expect((await call('/oauth/callback/?code=abc&state=s1'))[0]).toBe(404)
  let code: unknown
  void waiting.then((given) => (code = given))
  // The page may not be waiting yet.
  await expect
    .poll(async () => {
      // Each round sends the code again, and `code` stays undefined until the promise above has
      // settled, which may be one round later.
      await call('/oauth/callback?code=abc&state=s1')
      return code
    })
    .toBe('abc')
  await app.stop()
})

test('closing the window ends the application with all it started', async () => {
  const app = await startApp()
  // The listener is set before the page closes, as an exit that came earlier would never be
  // reported to it.
  const ended = new Promise((resolve) => app.host.once('exit', resolve))
  await app.page.close()
  expect(await ended).toBe(0)
  expect(existsSync(app.userData)).toBe(true)
  await app.stop()
})

test('what a page remembered just before the end lasts, however slowly the browser ends', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zerquill-life-'))
  const folders = { userData: join(folder, 'user'), projectsRoot: join(folder, 'projects') }
  const app = await startApp({ ...QUIET, ...folders })
  const [browser] = await processesOf(app, 'browser')
  await app.page.evaluate(() => localStorage.setItem('panels', 'below'))
  // Not awaited yet, because the browser has to be halted while the stop is under way. Splitting
  // at the message gives three parts once it stands in the output twice.
  const ended = app.stop()
  // The last word before the browser is told to end.
  await until(() => app.output().split('App is quitting...').length === 3)
  // It may already have ended.
  spawnSync('kill', ['-STOP', String(browser)])
  // A halted process handles nothing until SIGCONT, so the browser ends some 4 seconds late. If it
  // is already gone, `kill` merely returns an error status and nothing is thrown here.
  setTimeout(() => spawnSync('kill', ['-CONT', String(browser)]), 4000)
  await ended
  const next = await startApp({ ...QUIET, ...folders })
  expect(await next.page.evaluate(() => localStorage.getItem('panels'))).toBe('below')
  await next.stop()
  rmSync(folder, { recursive: true, force: true })
})

test('what was set a moment ago outlives a power failure', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zerquill-storage-'))
  const folders = { userData: join(folder, 'user-data'), projectsRoot: join(folder, 'projects') }
  const app = await startApp(folders)
  await app.page.waitForSelector('button')
  // One entry is set and one is set and removed again, so that a lost deletion shows as well as a
  // lost value.
  await app.page.evaluate(() => {
    localStorage.setItem('style', 'mine')
    localStorage.setItem('gone', 'x')
    localStorage.removeItem('gone')
  })
  await sleep(500)
  // All ids are gathered before the first kill, since a dead browser could no longer name its
  // processes.
  const all = [app.host.pid!, ...(await processesOf(app, 'browser')), ...(await processesOf(app, 'renderer'))]
  // Some may vanish by themselves once the host is dead. The `kill` command then only fails
  // quietly, where `process.kill` would throw and end the test.
  for (const pid of all) spawnSync('kill', ['-KILL', String(pid)])
  await app.stop().catch(() => {})

  const next = await startApp(folders)
  const kept = () => next.page.evaluate(() => [localStorage.getItem('style'), localStorage.getItem('gone')])
  await expect.poll(kept).toEqual(['mine', null])
  await next.stop()
  rmSync(folder, { recursive: true, force: true })
})

test('a page with unsaved work is asked for in German before its window closes, not before it is loaded anew', async () => {
  const app = await startApp()
  // Browsers ask before unloading only if the user has touched the page, hence the click. The
  // listener dies with its document, which is why this is called again after the reload.
  const work = async () => {
    await app.page.evaluate(() => addEventListener('beforeunload', (event) => event.preventDefault()))
    await app.page.mouse.click(5, 5)
  }
  await work()
  // The wait for the navigation begins before the reload. The reload itself is put off by a timer,
  // so that `evaluate` can return before its page is torn down.
  await Promise.all([
    app.page.waitForNavigation(),
    app.page.evaluate(() => void setTimeout(() => location.reload())),
  ])
  await work()
  // Here the dialog is a frame within the page, not a page of its own. The buttons are handed back
  // only when both are there, the one that leaves first and the one that stays second; the frame
  // may go while it is asked, which counts as none.
  const question = async () => {
    void app.page.close({ runBeforeUnload: true })
    return until(async () => {
      const frame = app.page.frames().find((candidate) => candidate.url().includes('dialog.html'))
      const buttons = (await frame?.$$('button').catch(() => [])) ?? []
      return buttons.length === 2 && buttons
    })
  }
  const [, stay] = await question()
  await stay!.click()
  // Without this wait the next `question` could pick up the buttons of the dialog just answered.
  await until(async () => !(await app.page.$('dialog')))
  const [leave] = await question()
  const ended = new Promise((resolve) => app.host.once('exit', resolve))
  await leave!.click()
  expect(await ended).toBe(0)
  await app.stop()
})

test('foreign pages never take the place of the application', async () => {
  // The fixtures stand first in PATH, so a program found there is taken before one of the same
  // name on the system.
  const app = await startApp({ env: { PATH: `${resolve('tests/fixtures/bin')}:${process.env.PATH}` } })
  const home = app.page.url()
  await app.page.evaluate(() => {
    location.href = 'https://example.com/'
  })
  // That this runs at all already needs the page to have stayed where it was.
  await app.page.evaluate(() => {
    window.open('https://example.com/two')
    const link = Object.assign(document.createElement('a'), {
      href: 'http://example.com/three',
      target: '_blank',
    })
    document.body.append(link)
    link.click()
  })
  // `opened` throws while the file is missing, so its existence is checked first in every round.
  await until(() => existsSync(join(app.userData, 'opened')) && opened(app).length === 3)
  // Sorted, because the three addresses may arrive in any order.
  expect(opened(app).sort()).toEqual([
    'http://example.com/three',
    'https://example.com/',
    'https://example.com/two',
  ])
  expect(app.page.url()).toBe(home)
  expect(await app.browser.pages()).toHaveLength(1)
  await app.stop()
})

/**
 * One address stands on each line. The text is trimmed so that the last line break does not add an
 * empty entry.
 */
const opened = (app: RunningApp) => readFileSync(join(app.userData, 'opened'), 'utf8').trim().split('\n')

/** Nobody answers here, so it must not ask, nor wait for a dialog that is open. */
const closeWindow = async (app: RunningApp) => {
  const ended = new Promise((resolve) => app.host.once('exit', resolve))
  // The first key opens a dialog and the second ends the application while that dialog is still
  // open.
  await pressKeys(app.page, 'F1')
  await app.page.waitForSelector('[role=dialog]')
  await pressKeys(app.page, 'Control+KeyQ')
  await ended
  await app.stop()
}

test.each([
  ['the computer shuts down', (app: RunningApp) => app.stop()],
  ['its window is closed', closeWindow],
])('work that was done a moment before %s is saved', async (_, end) => {
  const folder = mkdtempSync(join(tmpdir(), 'zerquill-life-'))
  const app = await startApp({ userData: join(folder, 'user'), projectsRoot: join(folder, 'projects') })
  const { page } = app
  await app.signIn()
  await page.evaluate(() => desktopApi!.projectAPI.create('Film'))
  // The project was created past the page's own controls, so the page is loaded anew before its
  // entry is clicked.
  await page.reload()
  await page.click('[aria-label="Film öffnen"]')
  await page.click('button[title="Projektname bearbeiten"]')
  await page.waitForSelector('input[aria-label="Projektname"]')
  await page.keyboard.type('Reise')
  await page.keyboard.press('Enter')
  // Nothing waits between Enter and the end, so a name not yet written has to be saved while the
  // application ends.
  await end(app)
  const saved = readFileSync(join(folder, 'projects/Film/timeline/timeline_v1.json'), 'utf8')
  expect(JSON.parse(saved).projectName).toBe('Reise')
  // Another computer could not tell that nobody holds it any more.
  expect(existsSync(join(folder, 'projects/Film/.lock'))).toBe(false)
  rmSync(folder, { recursive: true, force: true })
})
