/*
 * Checks that neither a deletion on another computer nor a killed application loses a project.
 * Each computer is a folder of its own, and all of them sign in to one cloud as the same user;
 * starting again under the same name continues with that folder. The helpers drive the interface,
 * while the checks read the cloud's contents and the folders directly. The first test lets two
 * computers disagree about a project, the second kills the application at three moments around a
 * deletion.
 */
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, expect, test } from 'vitest'
import type { RunningApp } from './app'
import { startWithCloud, USER } from './cloud'
import { startCloud } from './fixtures/cloud'
import { button, click, makeFilm, prepareTests, testFolder } from './helpers'

const folder = testFolder('cloud-safety')
let cloud: Awaited<ReturnType<typeof startCloud>>
prepareTests(async () => {
  // Ends the cloud of an earlier preparation, if there was one, before the variable is
  // overwritten.
  cloud?.stop()
  cloud = await startCloud()
  await cloud.addUser(USER.email, USER.password)
})
afterAll(() => cloud.stop())
const onComputer = (name: string) => startWithCloud(cloud, join(folder, name))

const sent = (page: Page) => page.waitForSelector('[role=status][title^="In der Cloud seit"]')
const save = (page: Page) => click(page, '[title^="Speichern"]')
const mediaInCloud = () => [...cloud.files.keys()].filter((name) => name.endsWith('.mp4'))
const cardOf = (projectId: string) => `[data-project="${projectId}"] > button`

/** Makes a project with a film in it, which the cloud gets, too; answers its id. */
async function makeProject({ page }: RunningApp, name: string): Promise<string> {
  const film = join(folder, `${name}.mp4`)
  makeFilm(film, 1)
  // Runs in the page, so the name and the path come in as arguments. The answers carry a success
  // flag, and throwing on a failure makes evaluate reject with the reason.
  const make = async (name: string, path: string) => {
    const { projectAPI, assetAPI } = globalThis.desktopApi!
    const made = await projectAPI.create(name, { fps: 25 })
    if (!made.success) throw new Error(made.error)
    const imported = await assetAPI.import(made.projectPath, path, 'copy')
    if (!imported.success) throw new Error(imported.error)
    return made.projectId
  }
  const projectId = await page.evaluate(make, name, film)
  // The project was made past the interface, so the page has to load its list anew before the card
  // can be clicked.
  await page.reload()
  await click(page, cardOf(projectId))
  await save(page)
  await sent(page)
  return projectId
}

/**
 * Returns right after the click, without waiting for the deletion to take effect; callers wait for
 * the state they need.
 */
async function deleteProject(page: Page, projectId: string) {
  await page.hover(`[data-project="${projectId}"]`)
  await click(page, `[data-project="${projectId}"] [title=Mehr]`)
  await click(page, '[data-label="Löschen"]')
}

test('what one computer deletes lives on for another one that goes on with it, also in the cloud', async () => {
  const ada = await onComputer('ada')
  const projectId = await makeProject(ada, 'Reel')
  const ben = await onComputer('ben')
  await click(ben.page, cardOf(projectId))
  await ben.page.waitForSelector('[title="Zurück zum Dashboard"]')

  await click(ada.page, '[title="Zurück zum Dashboard"]')
  await deleteProject(ada.page, projectId)
  await click(ada.page, '[title="Papierkorb"]')
  await expect.poll(() => [cloud.projectIds(), mediaInCloud()]).toEqual([[], []])
  await ada.stop()

  // The key sets a marker, so there is a change to save. Ben still has the project with its film
  // on his own disk and can send both again.
  await ben.page.keyboard.press('m')
  await save(ben.page)
  await expect.poll(() => [cloud.projectIds(), mediaInCloud().length]).toEqual([[projectId], 1])
  // The answer to a save can get lost: that is no other computer.
  await sent(ben.page)
  // The application tries several times by itself.
  for (let i = 0; i < 50; i++) cloud.breaks.push({ request: /^POST .*:commit/, when: 'after' })
  await save(ben.page)
  await ben.page.waitForSelector(button('cloud_offNicht in der Cloud'))
  // Emptied in place, because the cloud reads this same array; the next attempt then gets its
  // answer.
  cloud.breaks.length = 0
  await click(ben.page, button('cloud_offNicht in der Cloud'))
  await click(ben.page, button('Nochmal versuchen'))
  await sent(ben.page)

  // Ada's folder still remembers the deletion. Her new start must show the project again and must
  // not delete it from the cloud a second time.
  const again = await onComputer('ada')
  await again.page.waitForSelector(`[data-project="${projectId}"]`)
  expect([cloud.projectIds(), mediaInCloud().length]).toEqual([[projectId], 1])
  await again.stop()
  await ben.stop()
})

test('a killed application leaves a project in the list or in the trash, with its chat', async () => {
  let app = await onComputer('cem')
  const projectId = await makeProject(app, 'Wale')
  const chat = `videoeditor_chat_project_${projectId}`
  await click(app.page, '[title="Zurück zum Dashboard"]')
  const text = JSON.stringify([{ id: 'n', role: 'user', text: 'Mach es kürzer' }])
  await app.page.evaluate((key, value) => localStorage.setItem(key, value), chat, text)

  // Reads the variable app at each call, so after a restart it looks at the application that runs
  // then.
  const isListed = () => existsSync(join(app.projectsRoot, 'Wale/project.json'))
  const inTrash = () => readdirSync(join(app.projectsRoot, '.zq-trash')).length
  const openTrash = () => click(app.page, '[title="Papierkorb"]')
  const bringBack = () => click(app.page, `[role=dialog] ${button('Wiederherstellen')}`)
  const moments: [name: string, act: () => Promise<unknown>][] = [
    ['a moment after the deletion', () => deleteProject(app.page, projectId)],
    [
      'while the cloud still deletes its copy',
      async () => {
        await deleteProject(app.page, projectId)
        // From here on the cloud answers nobody, and the function that would end this is dropped:
        // the application is killed in that state.
        cloud.keepWaiting()
        await openTrash()
        await expect.poll(isListed).toBe(false)
      },
    ],
    [
      'a moment after it was brought back',
      async () => {
        await deleteProject(app.page, projectId)
        await openTrash()
        await bringBack()
        await expect.poll(isListed).toBe(true)
      },
    ],
  ]
  for (const [name, act] of moments) {
    const goOn = cloud.keepWaiting()
    goOn()
    await act()
    await app.crash()
    // A new wait that ends at once replaces the one that may still be open, so the restarted
    // application gets its answers.
    cloud.keepWaiting()()
    app = await onComputer('cem')
    await openTrash()
    // Either an entry or the sentence about the empty trash shows that the dialog has finished
    // loading.
    await app.page.waitForSelector('[role=dialog] li, [role=dialog] ::-p-text(Der Papierkorb ist leer)')
    // The project has to be in exactly one place. Listed with an entry left in the trash would
    // give [true, 1], and lost from both would give [false, 0]; neither matches.
    expect([isListed(), inTrash()], name).toEqual(isListed() ? [true, 0] : [false, 1])
    // Whatever the crash left, the project is back in the list afterwards, which is where the next
    // moment starts.
    if (!isListed()) await bringBack()
    await app.page.keyboard.press('Escape')
    await app.page.waitForSelector(cardOf(projectId))
    expect(await app.page.$$(cardOf(projectId)), name).toHaveLength(1)
    const chatOf = () => app.page.evaluate((key) => localStorage.getItem(key), chat)
    await expect.poll(chatOf, { message: name }).toContain('Mach es kürzer')
  }
  await app.stop()
})
