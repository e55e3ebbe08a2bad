import { readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { Desk, SECOND } from '@/common/graphics/testing'
import type { TimelineFile } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'
import { type RunningApp, startApp } from './app'
import {
  button,
  click,
  foldersIn,
  onPicture,
  prepareTests,
  pressKeys,
  testFolder,
  timelineFileIn,
} from './helpers'

declare global {
  var graphicWorkbench: EditorContextValue | undefined
}

const folder = testFolder('graphics')
let app: RunningApp

const start = async () => {
  app = await startApp({ devPage: 'graphic-window', ...foldersIn(folder) })
  await app.page.waitForFunction('globalThis.graphicWorkbench')
}
prepareTests(start)

const command = (id: string, params: object) =>
  app.page.evaluate(
    (id, params) => {
      const editor = graphicWorkbench!
      const compId = (editor.getState().graphicDocument as { settings?: { activeCompId: string } })?.settings
        ?.activeCompId
      editor.dispatch({ type: 'GFX_COMMAND', payload: { id, params: { compId, ...params } } })
    },
    id,
    params,
  )

test('a graphic project keeps its layers, undone by name and there after a restart', async () => {
  const { page } = app
  await command('comp.new', {
    width: 640,
    height: 360,
    fps: { num: 30, den: 1 },
    duration: 254016000000,
    background: '#000000',
  })
  await command('layer.new.shape', { layerId: 'A', shape: { type: 'star' } })
  await command('prop.set', { layerId: 'A', path: 'transform/rotation', value: 30 })
  await command('prop.set', { layerId: 'A', path: 'transform/opacity', value: 40 })
  await page.locator('[role=tab][title=Verlauf]').click()
  await page.waitForFunction(() =>
    ['Drehung 30', 'Deckkraft 40'].every((step) => document.body.textContent!.includes(step)),
  )
  await pressKeys(page, 'Control+KeyZ')
  await pressKeys(page, 'Control+KeyS')
  await page.waitForSelector('[title^="Gespeichert um"]')
  const stored = () => readFileSync(timelineFileIn(folder), 'utf8').replace(/\s/g, '')
  await expect.poll(stored).toContain('"value":30,')
  await expect.poll(stored).not.toContain('"value":40,')

  await app.stop()
  await start()
  const opened = await app.page.waitForFunction(() => {
    const doc = graphicWorkbench!.getState().graphicDocument
    return doc && JSON.stringify(doc)
  })
  expect(await opened.jsonValue()).toContain('"value":30')
})

test('a graphic project is laid on the timeline of another one, by a click and by a drag', async () => {
  const { page } = app
  const { doc } = new Desk()
    .run('comp.settings', { width: 640, height: 360, duration: 2 * SECOND, background: 'transparent' })
    .run('layer.new.text', { text: { content: 'Größe', size: 90, color: '#ffcc00' } })
  await page.evaluate(async (graphicDocument) => {
    const made = await desktopApi!.projectAPI.create('Vorspann', {
      projectType: 'graphic',
      keepCurrentProject: true,
    })
    if (!made.success) throw new Error(made.error)
    const { timeline } = (await desktopApi!.timelineAPI.load(made.projectPath)) as { timeline: TimelineFile }
    const editorExtensions = { ...timeline.editorExtensions, graphicDocument }
    await desktopApi!.timelineAPI.save(made.projectPath, { ...timeline, editorExtensions } as never)
  }, doc as never)
  const card = await vi.waitFor(async () => {
    // On a busy machine the click may come before the editor has settled on its first panels.
    await page.locator('text/Medien').click()
    await page.locator('text/Grafiken').click()
    return (await page.waitForSelector('li[draggable=true]', { timeout: 10_000 }))!
  })
  await card.hover()
  await click(page, button('Einfügen'))
  await page.waitForSelector('[data-graphic-clip] canvas')
  // The title is chosen where it is seen; beside it the picture below could be.
  const chosenAt = async (x: number, y: number) => {
    await page.mouse.click(...(await onPicture(page, x, y)))
    return page.evaluate(() => graphicWorkbench!.getState().selectedClipId?.split('_')[0] ?? null)
  }
  await expect.poll(() => chosenAt(50, 50)).not.toBeNull()
  await pressKeys(page, 'Escape')
  expect(await chosenAt(10, 10)).toBeNull()

  const lanes = await page.$$('[data-track-type=video]')
  await card.drag(lanes[1]!)
  await lanes[1]!.drop(card)
  await page.waitForFunction(
    () => document.querySelectorAll('[data-track-type=video] [data-clip-id]').length === 2,
  )

  await card.hover()
  await click(page, button('Als Ebenen'))
  await page.waitForFunction(() => {
    const clips = graphicWorkbench!.getState().tracks.flatMap((track) => track.clips)
    return clips.some(({ type, props }) => type === 'text' && props?.text === 'Größe')
  })

  // Another one is made in another window.
  await page.evaluate(async () => {
    await desktopApi!.projectAPI.create('Abspann', { projectType: 'graphic', keepCurrentProject: true })
    dispatchEvent(new Event('focus'))
  })
  await page.waitForSelector('li[draggable=true] ::-p-text(Abspann)')
})
