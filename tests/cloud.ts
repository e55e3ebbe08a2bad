import { type RunningApp, startApp } from './app'
import type { startCloud } from './fixtures/cloud'
import { foldersIn } from './helpers'

export const USER = { email: 'ada@example.com', password: 'Geheim123' }

/** Starts the application with folders of its own computer, the same cloud and the same user. */
export async function startWithCloud(
  cloud: Awaited<ReturnType<typeof startCloud>>,
  folder: string,
): Promise<RunningApp> {
  const app = await startApp({ ...foldersIn(folder), env: cloud.env })
  await app.page.waitForSelector('#login-email')
  await app.page.type('#login-email', USER.email)
  await app.page.type('#login-password', USER.password)
  await app.page.keyboard.press('Enter')
  await app.page.waitForSelector('[title="Leeres Projekt anlegen"]')
  return app
}
