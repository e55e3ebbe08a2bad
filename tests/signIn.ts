import type { Page } from 'puppeteer-core'

const ACCOUNT = { email: 'test@example.com', password: 'Geheim123' }

/** Makes the account, confirmed, unless the user-data folder has it from an earlier start. */
async function ensureAccount(page: Page) {
  await page.evaluate(async ({ email, password }) => {
    const call = async (name: string, fields: object) => {
      const response = await fetch(`/identitytoolkit.googleapis.com/v1/accounts:${name}`, {
        method: 'POST',
        body: JSON.stringify(fields),
      })
      return response.json()
    }
    const { error } = await call('signUp', { email, password, displayName: 'Test' })
    if (error) return
    const { oobCode } = await call('sendOobCode', { requestType: 'VERIFY_EMAIL', email })
    await call('update', { oobCode: `${email}/${oobCode}` })
  }, ACCOUNT)
}

/** Goes through the sign-in screen to the home page. */
export async function signIn(page: Page): Promise<void> {
  await page.waitForSelector('#login-email')
  await ensureAccount(page)
  await page.type('#login-email', ACCOUNT.email)
  await page.type('#login-password', ACCOUNT.password)
  await page.keyboard.press('Enter')
  await page.waitForSelector('#login-email', { hidden: true })
}
