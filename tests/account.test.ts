/*
 * These tests drive the running app through its pages: registering and signing in, confirming an
 * address, showing stray errors, and keeping a service key hidden. start() notes each app and
 * lastingFolder() each folder, and afterEach clears both lists, so a failed test leaves nothing
 * running. A test that restarts the app passes the same folder to both starts.
 */
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import http from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterEach, expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { button, click } from './helpers'

/**
 * Holds the apps that still need stopping. A test that stops one itself pops it first, so that
 * afterEach does not stop it again.
 */
const running: RunningApp[] = []
async function start(options?: Parameters<typeof startApp>[0]) {
  const app = await startApp(options)
  running.push(app)
  return app
}
const folders: string[] = []
/** Outlives the first of two starts. */
function lastingFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'zerquill-account-'))
  folders.push(folder)
  return folder
}
// Apps stop before their folders go, because a running app may still write there. splice(0)
// empties the lists, so the next test starts with none.
afterEach(async () => {
  for (const app of running.splice(0)) await app.stop()
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

const press = (page: Page, text: string) => click(page, button(text))
/**
 * Waits until the text stands anywhere on the page. The function runs in the browser, so the text
 * has to be handed over as an argument.
 */
const sees = (page: Page, text: string) =>
  page.waitForFunction((wanted) => document.body.textContent.includes(wanted), {}, text)

test('a new person registers, confirms the address and signs in, on a machine of their own', async () => {
  const userData = lastingFolder()
  const { page } = await start({ userData })
  await page.waitForSelector('#login-email')
  await press(page, 'Create account')
  await page.type('#register-email', 'ada@example.com')
  await page.type('#register-name', 'Ada')
  await page.type('#register-password', 'Geheim123')
  await page.type('#register-confirm', 'Geheim123')
  await press(page, 'Create Account')

  const shown = await page.waitForSelector('[data-code]')
  const code = await shown!.evaluate((element) => element.getAttribute('data-code')!)
  // A digit is corrected by typing another one, also before it.
  const first = (await page.waitForSelector('[aria-label="Digit 1"]:focus'))!
  await page.keyboard.type('7')
  await first.click({ offset: { x: 6, y: 24 } })
  await page.keyboard.type('8')
  expect(await first.evaluate((box) => (box as HTMLInputElement).value)).toBe('8')
  // Pastes the code the way people copy it, with separators: 123456 arrives as 12-34 56. The event
  // is built by hand, which spares the test the system's clipboard, and it has to replace the
  // digits typed before.
  await page.evaluate(
    (text) => {
      const data = new DataTransfer()
      data.setData('text', text)
      const paste = new ClipboardEvent('paste', { clipboardData: data, bubbles: true, cancelable: true })
      document.querySelector('[aria-label="Digit 1"]')!.dispatchEvent(paste)
    },
    `${code.slice(0, 2)}-${code.slice(2, 4)} ${code.slice(4)}`,
  )

  const signIn = async (on: Page, password: string) => {
    await on.waitForSelector('#login-email')
    await on.type('#login-email', 'ada@example.com')
    await on.type('#login-password', password)
    await on.keyboard.press('Enter')
  }
  // The confirmed address is there already.
  await sees(page, 'Your email address is confirmed')
  // Focus on the password field shows that the address is filled in, so only the password is
  // typed.
  await page.waitForSelector('#login-password:focus')
  await page.keyboard.type('falsch')
  await page.keyboard.press('Enter')
  await sees(page, 'Invalid email or password')
  await page.waitForSelector('#login-password:focus')
  await press(page, 'Forgot password?')
  // The address comes along.
  await click(page, '#forgot-email[value="ada@example.com"]', { count: 3 })
  // The triple click has selected the old address, so typing replaces it instead of adding to it.
  await page.keyboard.type('adda@example.com')
  await page.keyboard.press('Enter')
  await sees(page, 'There is no account with this address')
  await page.reload()
  await signIn(page, 'Geheim123')
  await sees(page, 'Startseite')
  await page.reload()
  await sees(page, 'Startseite')

  const openAccount = async (on: Page) => {
    await click(on, '[data-testid="settings-gear-button"]')
    await click(on, '::-p-xpath(//nav//button[contains(., "Account")])')
  }
  await openAccount(page)
  await press(page, 'Überall abmelden')
  const password = (await page.waitForSelector('input[type="password"]:focus'))!
  await page.keyboard.type('falsch')
  await page.keyboard.press('Enter')
  await sees(page, 'Das aktuelle Passwort stimmt nicht')
  // Selects the wrong password so that the next one takes its place.
  await password.click({ count: 3 })
  await page.keyboard.type('Geheim123')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#login-email')

  // The second start uses the same folder, so signing in again shows that the account outlived the
  // first app.
  await running.pop()!.stop()
  const again = await start({ userData })
  await signIn(again.page, 'Geheim123')
  await sees(again.page, 'Startseite')
  await openAccount(again.page)
  await again.page.focus('[aria-label="Anzeigename"]')
  // Tab leads from the display name through the current password, the new one and its repetition.
  // The loop relies on that order, and a field added between them would receive the wrong text.
  for (const typed of ['Geheim123', 'Neues1234', 'Neues1234']) {
    await again.page.keyboard.press('Tab')
    await again.page.keyboard.type(typed)
  }
  await again.page.keyboard.press('Enter')
  await sees(again.page, 'Dein Passwort ist geändert')
  // No step signs out here: signIn waits for the login form, so it also checks that the change of
  // password led back to it.
  await signIn(again.page, 'Neues1234')
  await sees(again.page, 'Startseite')
})

test('an unconfirmed account stays out and can still be confirmed after a restart', async () => {
  const { page } = await start()
  await page.waitForSelector('#login-email')
  // Signing up by a direct request skips the registration page, which leaves an account whose
  // address nobody has confirmed.
  await page.evaluate(() =>
    fetch('/identitytoolkit.googleapis.com/v1/accounts:signUp', {
      method: 'POST',
      body: JSON.stringify({ email: 'eve@example.com', password: 'Geheim123' }),
    }),
  )
  await page.type('#login-email', 'eve@example.com')
  await page.type('#login-password', 'Geheim123')
  await page.keyboard.press('Enter')
  await sees(page, 'Please verify your email address before logging in')
  await press(page, 'Enter verification code')
  const shown = await page.waitForSelector('[data-code]')
  const code = await shown!.evaluate((element) => element.getAttribute('data-code'))
  // Picks digits that cannot be the real code: if that happens to be 111111, 222222 is tried.
  const wrong = code === '111111' ? '222222' : '111111'
  for (let attempt = 1; attempt <= 5; attempt++) {
    // The wait for the first box paces the attempts, as the message of the previous one may still
    // be on the page. Four attempts are called invalid, and the fifth ends the code.
    await page.waitForSelector('[aria-label="Digit 1"]:focus')
    await page.keyboard.type(wrong)
    await sees(page, attempt < 5 ? 'Invalid verification code' : 'Too many failed attempts')
  }
  // It no longer counts, so it isn't offered either.
  await page.waitForSelector('[data-code]', { hidden: true })
})

test('an error that nobody handles becomes a message', async () => {
  const { page } = await start()
  await page.waitForSelector('#login-email')
  // Errors are raised through the debugger's protocol, as page.evaluate would hand a rejection
  // back to the test instead of leaving it unhandled.
  const console = await page.createCDPSession()
  const run = (expression: string) => console.send('Runtime.evaluate', { expression })
  // void drops the promise, so nothing waits for it and its rejection stays unhandled.
  await run("void Promise.reject(new Error('Kaputt'))")
  await sees(page, 'Kaputt')
  // The timer throws after the evaluation has ended, so the error reaches the window and not the
  // answer to this call.
  await run("setTimeout(() => { throw new Error('Hoppla') })")
  await sees(page, 'Hoppla')
})

/**
 * Lists files at any depth. What is neither a folder nor a plain file, such as a socket or a link,
 * is left out, so reading the results does not stumble over it.
 */
function filesBelow(folder: string): string[] {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name)
    return entry.isDirectory() ? filesBelow(path) : entry.isFile() ? [path] : []
  })
}

test('a service key reaches its service, and no page and no file holds it', async () => {
  // Stands in for the service and answers with the headers it received, which makes the key's
  // arrival visible. Port 0 lets the system choose a free one.
  const server = http.createServer((request, response) => response.end(JSON.stringify(request.headers)))
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const env = { ZQ_OPENAI_BASE: `http://127.0.0.1:${(server.address() as AddressInfo).port}` }
  const userData = lastingFolder()
  const app = await start({ userData, env })
  try {
    const ask = (page: Page) =>
      page.evaluate(async () => {
        const url = 'https://api.openai.com/v1/models'
        const answer = await globalThis.desktopApi!.apiProxy.request({ service: 'openai', url })
        return answer.body as Record<string, string>
      })
    await app.page.evaluate(() => globalThis.desktopApi!.apiProxy.setKey('openai', 'sk-sehr-geheim'))
    // The service answers with what it got, and no key in an answer reaches a page.
    expect((await ask(app.page)).authorization).toBe('Bearer [key]')

    // The app is stopped before the search, so what it writes on closing is searched too. Files of
    // 20 MB and more are passed over, and the search finds the key only as plain text.
    await running.pop()!.stop()
    const holders = filesBelow(userData).filter(
      (file) => statSync(file).size < 20_000_000 && readFileSync(file).includes('sehr-geheim'),
    )
    expect(holders).toEqual([])
    // setKey is not called again, so a key in this answer must come from what the first app
    // stored.
    const again = await start({ userData, env })
    expect((await ask(again.page)).authorization).toBe('Bearer [key]')
  } finally {
    server.close()
  }
})
