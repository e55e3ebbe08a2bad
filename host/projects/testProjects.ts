import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, vi } from 'vitest'
import { setBasePath } from './disk/root'

/** A projects root of its own for each test of a file; `place.root` and `place.userData` name the folders. */
export function givenProjectsRoot() {
  const place = { root: '', userData: '' }
  beforeEach(async () => {
    for (const method of ['log', 'warn', 'error'] as const)
      vi.spyOn(console, method).mockImplementation(() => {})
    const folder = await mkdtemp(join(tmpdir(), 'zq-projects-'))
    place.userData = join(folder, 'user-data')
    place.root = join(folder, 'Projects')
    vi.stubEnv('ZRQ_USER_DATA', place.userData)
    vi.stubEnv('ZRQ_PROJECTS_ROOT', place.root)
    setBasePath('')
  })
  afterEach(async () => {
    vi.restoreAllMocks()
    vi.unstubAllEnvs()
    await rm(join(place.root, '..'), { recursive: true, force: true })
  })
  return place
}
