import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { openSecretStore } from './index'
import type { Keyring } from './keyring'

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'zq-secrets-'))
})
afterEach(() => {
  vi.unstubAllEnvs()
  return rm(folder, { recursive: true })
})

const memoryRing = (): Keyring & { text: string | null } => ({
  text: null,
  async read() {
    return this.text
  },
  async write(text) {
    this.text = text
  },
})

it('keeps its key in a file of this user alone where no key ring answers', async () => {
  const sealed = await openSecretStore(folder, null).seal('Schlüssel')
  expect(sealed).not.toContain('Schl')
  expect(await openSecretStore(folder, null).unseal(sealed)).toBe('Schlüssel')
  if (process.platform !== 'win32') expect((await stat(join(folder, 'secret.key'))).mode & 0o77).toBe(0)
})

it('makes its key anew where a full disk has left an empty one', async () => {
  await writeFile(join(folder, 'secret.key'), '')
  const sealed = await openSecretStore(folder, null).seal('Schlüssel')
  expect(await openSecretStore(folder, null).unseal(sealed)).toBe('Schlüssel')
})

it('refuses a text that was changed', async () => {
  const store = openSecretStore(folder, null)
  const sealed = await store.seal('Schlüssel')
  await expect(store.unseal(`${sealed.slice(0, -4)}AAAA`)).rejects.toThrow()
})

it('prefers the key ring, and reads its texts again when it is unlocked', async () => {
  const ring = memoryRing()
  const sealed = await openSecretStore(folder, ring).seal('geheim')
  await expect(readFile(join(folder, 'secret.key'))).rejects.toThrow()

  const locked: Keyring = {
    read: () => Promise.reject(new Error('locked')),
    write: () => Promise.reject(new Error('locked')),
  }
  const store = openSecretStore(folder, locked)
  await expect(store.unseal(sealed)).rejects.toThrow('cannot be read')
  expect(await store.canSeal()).toBe(true)
  expect(await openSecretStore(folder, ring).unseal(sealed)).toBe('geheim')
})

it('leaves the key in a locked ring alone, and finds it there once that is unlocked', async () => {
  const ring = memoryRing()
  const sealed = await openSecretStore(folder, ring).seal('geheim')
  let isLocked = true
  const store = openSecretStore(folder, {
    read: async () => {
      if (isLocked) throw new Error('locked')
      return ring.read()
    },
    // The user unlocks it just as something is written.
    write: (text) => ring.write(text),
  })
  await expect(store.unseal(sealed)).rejects.toThrow('cannot be read')
  isLocked = false
  expect(await store.unseal(sealed)).toBe('geheim')
})

it.runIf(process.platform === 'linux')(
  'takes a secret that the desktop only names for a locked one',
  async () => {
    const program = join(folder, 'secret-tool')
    const said = join(folder, 'said')
    await writeFile(
      program,
      `#!/bin/sh\necho "$1" >> ${said}\n[ "$1" = search ] && echo "[/org/secrets/1]" || exit 1\n`,
      { mode: 0o755 },
    )
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
    await openSecretStore(folder).canSeal()
    expect(await readFile(said, 'utf8')).toBe('search\nlookup\n')
  },
)
