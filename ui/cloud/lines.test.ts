import { initializeApp, setLogLevel } from 'firebase/app'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startCloud } from '@/tests/fixtures/cloud'

/**
 * Hoisted because the mock below is moved above the imports. The object stays mutable: its app and
 * project are filled in once the server runs.
 */
const account = vi.hoisted(() => ({
  cloudApp: {},
  cloudProject: {},
  firebaseAuth: { currentUser: { uid: 'u' } },
  isReachable: async () => true,
}))
vi.mock('@/ui/shell/account', () => account)
vi.mock('@/ui/shell/toast', () => ({ globalToast: {} }))

let cloud: Awaited<ReturnType<typeof startCloud>>
beforeAll(async () => {
  setLogLevel('silent')
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  cloud = await startCloud()
  const address = cloud.env.FIRESTORE_EMULATOR_HOST
  account.cloudApp = initializeApp({ apiKey: 'key', projectId: 'test', storageBucket: 'bucket' })
  account.cloudProject = { emulators: { firestore: address, storage: address } }
})
afterAll(() => cloud.stop())

const filesOf = (id: string) => [...cloud.files.keys()].filter((name) => name.includes(`/${id}/`))

async function save(projectId: string, revision: number) {
  const { cloudApi } = await import('./cloudApi')
  const project = { projectId, revision, projectName: 'Reel', timelineJson: {}, assets: [] }
  return cloudApi.syncProject(project)
}

async function send(projectId: string, films: string[]) {
  const { cloudApi } = await import('./cloudApi')
  expect(await save(projectId, 1)).toMatchObject({ success: true })
  for (const film of films)
    await cloudApi.uploadAsset(film, projectId, new Blob(['film']), 'video/mp4', 'mp4')
  return cloudApi
}

test('what is still there of a project stays when another computer goes on with it during its deletion', async () => {
  const api = await send('p', ['a', 'b', 'c'])
  // A Map keeps the order of insertion, so the last key is the document that was just written.
  const name = [...cloud.documents.keys()].at(-1)!
  // The other computer's revision 2 arrives while the first film is being deleted. The check for
  // revision 1 then fails, so a.mp4 is gone but the rest stays. Restoring the spy first lets the
  // inner call reach the real delete.
  const remove = vi.spyOn(cloud.files, 'delete').mockImplementationOnce((key) => {
    cloud.documents.set(name, { ...cloud.documents.get(name), revision: { integerValue: '2' } })
    remove.mockRestore()
    return cloud.files.delete(key)
  })
  const answer = await api.deleteProject('p', (revision) => revision === 1)
  expect(answer).toEqual({ success: true, data: { livesOn: true } })
  expect(filesOf('p')).toEqual(
    ['timeline.json', 'media/b.mp4', 'media/c.mp4'].map((file) => `projects/u/p/${file}`),
  )
  // A film may still have been on its way out during the first save.
  for (const isMixed of [true, false]) expect(await save('p', 3)).toMatchObject({ data: { isMixed } })
})

test.each([
  ['deletes', (file: string) => cloud.files.delete(file)],
  ['saves', (file: string) => cloud.files.set(file, { ...cloud.files.get(file)!, generation: 0 })],
])('a save notices that another computer %s the project at the same moment', async (_, change) => {
  await send('m', [])
  // The file changes just before the document is written, between the two halves of one save. The
  // next save runs undisturbed and is no longer mixed.
  const write = vi.spyOn(cloud.documents, 'set').mockImplementationOnce((name, fields) => {
    write.mockRestore()
    change('projects/u/m/timeline.json')
    return cloud.documents.set(name, fields)
  })
  for (const isMixed of [true, false]) expect(await save('m', 2)).toMatchObject({ data: { isMixed } })
})

test.each(['before', 'while', 'after'] as const)(
  'a deletion whose line breaks %s its last answer ends all the same',
  async (when) => {
    const api = await send(when, ['a'])
    const remove = vi.spyOn(cloud.files, 'delete').mockImplementationOnce((key) => {
      remove.mockRestore()
      // Set only once files are being deleted, so that earlier commits pass and the break hits the
      // one that follows.
      cloud.breaks.push({ request: /^POST .*:commit/, when })
      return cloud.files.delete(key)
    })
    expect(await api.deleteProject(when, () => true)).toMatchObject({ success: true })
    expect([cloud.projectIds().includes(when), filesOf(when)]).toEqual([false, []])
  },
)
