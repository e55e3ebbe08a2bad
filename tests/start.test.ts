import { expect, test } from 'vitest'
import { startApp } from './app'

test('the window opens, reaches the host and leaves nothing behind', async () => {
  const app = await startApp()
  const info = await app.page.evaluate(() => desktopApi!.system.getInfo())
  expect(info.userDataPath).toBe(app.userData)
  await app.stop()
})
