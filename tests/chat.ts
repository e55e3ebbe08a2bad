import { type RunningApp, startApp } from './app'
import { click, foldersIn } from './helpers'

/** The way to a part of the home page. */
export const section = (name: string) => `nav[aria-label="Bereiche"] ::-p-text(${name})`

/** The home page's lies hidden beneath an open editor. */
const FIELD = '::-p-xpath(//textarea[@aria-label="Prompt"][not(ancestor::*[@hidden])])'

/** Starts the application with its chat open; `kept` is what its pages know from earlier. */
export async function startChat(folder: string, env: NodeJS.ProcessEnv, kept: Record<string, unknown> = {}) {
  const app = await startApp({ devPage: 'runs', ...foldersIn(folder), env })
  await app.page.evaluate((entries) => {
    for (const [key, value] of entries) localStorage.setItem(key, JSON.stringify(value))
  }, Object.entries(kept))
  await click(app.page, section('KI-Chat'))
  return app
}

export async function say({ page }: RunningApp, text: string) {
  await click(page, FIELD)
  await page.keyboard.type(text)
  await page.keyboard.press('Enter')
}

/** Until nothing works any more in the open chat. */
export const untilIdle = ({ page }: RunningApp) =>
  page.waitForSelector('button[aria-label="Generieren stoppen"]', { hidden: true })

/** Puts a file beside the next message, as its "Zielvideo" or "Referenzvideo". */
export async function attach(app: RunningApp, path: string, slot = 'Zielvideo') {
  app.chooseFiles([path])
  await click(app.page, `button[aria-label="${slot} hochladen"]`)
  await app.page.waitForSelector(`button[aria-label="${path.split('/').at(-1)} ansehen"] img`)
}
