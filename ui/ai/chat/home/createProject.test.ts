/*
 * Checks which name, shape and folder createProjectFromPrompt hands to the desktop, and when it
 * makes no project. The desktop API and the title question are replaced, while the last order is
 * read from stubbed page storage as usual. Expectations therefore look at the arguments that
 * reached the create mock, which is cleared before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { editorSettings } from '@/ui/settings'
import { createProjectFromPrompt } from './createProject'

vi.mock('@/ui/projects', () => ({
  enterProject: vi.fn(),
  // Runs the work directly, so what it returns or throws reaches the caller unchanged.
  whileAtWork: (_: null, work: () => unknown) => work(),
  async askProjectTitle({ prompt, onFailure }: { prompt: string; onFailure(failure: object): void }) {
    // This title never arrives, which leaves the abort signal as the way out before the 15-second
    // limit.
    if (prompt === 'Wale') return new Promise(() => {})
    // The failure is reported first and the title stays empty, so the caller has to decide by
    // mode: 'pro' goes on, others throw.
    onFailure({ ok: false, code: 'unset' })
    return ''
  },
}))

const create = vi.fn(async (_name: string, _options: object) => ({
  success: true,
  projectId: 'p',
  projectPath: '/p',
}))
beforeEach(() => {
  stubPageStorage()
  create.mockClear()
  // An unsuccessful listing counts as no taken names, so the expected project names need no
  // suffix.
  const projectAPI = { create, listAll: async () => ({ success: false }) }
  vi.stubGlobal('desktopApi', { projectAPI, qwen: { health: async () => ({ ok: false, base_url: null }) } })
})
afterEach(() => void vi.unstubAllGlobals())

// The stored folder has id 'f' and the name Urlaub. In the second case folder 'g' now bears that
// name and path, so the expected /projekte/Reisen can come from the id alone. A deleted folder
// yields no place.
test.each([
  ['renamed', [{ id: 'f', name: 'Reisen', path: '/projekte/Reisen', kind: 'style' }], '/projekte/Reisen'],
  [
    'renamed, and another one has its name',
    [
      { id: 'g', name: 'Urlaub', path: '/projekte/Urlaub', kind: 'style' },
      { id: 'f', name: 'Reisen', path: '/projekte/Reisen', kind: 'style' },
    ],
    '/projekte/Reisen',
  ],
  ['deleted', [], undefined],
])('a project finds its place also when the folder that was chosen last is %s', async (_, folders, place) => {
  const projectFolder = { id: 'f', name: 'Urlaub', path: '/projekte/Urlaub', kind: 'style' }
  localStorage.setItem(
    'videoeditor_auto_brief',
    JSON.stringify({ chosen: { fields: ['projectFolder'] }, projectFolder }),
  )
  // Added after beforeEach has put the API in place, since the folder list differs by case.
  Object.assign(globalThis.desktopApi!.projectAPI, {
    folders: { list: async () => ({ success: true, folders }) },
  })
  await createProjectFromPrompt('', '', { fileNames: ['Strand.mp4'], mode: 'pro' })
  const [, options] = create.mock.lastCall!
  // The key is left out of the options altogether when there is no folder, hence the check with
  // "in".
  expect('folderPath' in options ? options.folderPath : undefined).toBe(place)
})

test('whoever stops while a name is thought of gets no project', async () => {
  const stop = new AbortController()
  const made = createProjectFromPrompt('Wale', '', { signal: stop.signal })
  // The title is still pending here, so the abort must end the wait itself; create comes later and
  // is never reached.
  stop.abort()
  await expect(made).rejects.toThrow()
  expect(create).not.toHaveBeenCalled()
})

test('videos are cut without a language model, in a project that is named after them', async () => {
  const projectFolder = { id: 'f', name: 'Urlaub', path: '/projekte/Urlaub', kind: 'style' }
  localStorage.setItem(
    'videoeditor_auto_brief',
    JSON.stringify({ chosen: { fields: ['projectFolder'] }, projectFolder, ratioId: '9:16' }),
  )
  const fileNames = ['Strand im Winter.mp4']
  // Stored as text, but expected as the number 25 in the options below.
  editorSettings.set('project.defaultFps', '25')
  // This attempt fails before create, so the later "exactly once" also proves that it left no
  // project behind.
  await expect(createProjectFromPrompt('', '', { fileNames, mode: 'standard' })).rejects.toThrow()
  const project = await createProjectFromPrompt('', '', { fileNames, mode: 'pro' })
  expect(project).toMatchObject({ name: 'Strand im Winter' })
  expect(create).toHaveBeenCalledExactlyOnceWith(
    'Strand im Winter',
    expect.objectContaining({
      resolution: { width: 1080, height: 1920 },
      fps: 25,
      folderPath: '/projekte/Urlaub',
      keepCurrentProject: true,
    }),
  )
})
