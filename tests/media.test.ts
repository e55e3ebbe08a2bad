import { existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startApp } from './app'
import { ffmpeg, foldersIn, prepareTests, testFolder } from './helpers'

const folder = testFolder('media')
const folders = foldersIn(folder)
prepareTests(() => mkdirSync(folders.projectsRoot))

const read = (path: string) => JSON.parse(readFileSync(path, 'utf8'))

test('a light copy that a crash cut off is finished after the next start', async () => {
  const film = join(folder, 'film.mp4')
  const source = ['-f', 'lavfi', '-i', 'testsrc2=s=3840x2160:r=30:d=20', '-preset', 'ultrafast']
  ffmpeg(...source, film)

  const first = await startApp(folders)
  const projectPath = await first.page.evaluate(async (film) => {
    const project = await desktopApi!.projectAPI.create('Film')
    if (!project.success) throw new Error(project.error)
    const { projectPath } = project
    const asset = await desktopApi!.assetAPI.import(projectPath, film, 'copy')
    if (!asset.success) throw new Error(asset.error)
    const clip = { id: 'c1', type: 'video', mediaId: asset.uuid, start: 0, duration: 20 }
    const tracks = [{ id: 't1', name: 'Main Track', type: 'video', clips: [clip] }]
    await desktopApi!.projectAPI.save({ projectName: 'Film', tracks } as never)
    return projectPath
  }, film)
  const proxies = join(projectPath, 'assets/proxies')
  await expect.poll(() => readdirSync(proxies).join()).toMatch(/\.partial\.mp4$/)
  await first.crash()
  expect(existsSync(join(projectPath, 'cache/proxy-queue.json'))).toBe(true)

  const second = await startApp(folders)
  await second.page.evaluate((path) => desktopApi!.projectAPI.open(path), projectPath)
  await expect.poll(() => readdirSync(proxies).join()).toMatch(/^[^,]*_720p30\.mp4$/)
  const statuses = () =>
    Object.values<{ proxy_status: string }>(read(join(projectPath, 'assets/index.json')).assets).map(
      (asset) => asset.proxy_status,
    )
  await expect.poll(statuses).toEqual(['ready'])
  await second.stop()
})
