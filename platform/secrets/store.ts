import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { chmod, mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { type Keyring, systemKeyring } from './keyring'

/** Seals texts so that only this user of this machine can read them. */
export interface SecretStore {
  canSeal(): Promise<boolean>
  seal(text: string): Promise<string>
  unseal(sealed: string): Promise<string>
}

/** Where the key of a sealed text is kept; written into the text, since a key ring can be locked later. */
type KeyPlace = 'ring' | 'file'

const FORMAT = 'zqs1'
const KEY_BYTES = 32

const toKey = (text: string | null): Buffer | null => {
  const key = text ? Buffer.from(text, 'base64') : null
  return key?.length === KEY_BYTES ? key : null
}

async function ringKey(ring: Keyring | null): Promise<Buffer | null> {
  if (!ring) return null
  try {
    const known = await ring.read()
    if (known !== null) return toKey(known)
    await ring.write(randomBytes(KEY_BYTES).toString('base64'))
    // A ring that forgets at once would cost the user every secret.
    return toKey(await ring.read())
  } catch {
    // There is none, or it is locked: a new key in the place of the old one would cost the same.
    return null
  }
}

async function fileKey(path: string): Promise<Buffer | null> {
  const read = async () => toKey(await readFile(path, 'utf8'))
  try {
    const known = await read()
    if (known) return known
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') return null
  }
  // None yet, or what a full disk left of one: nothing was ever sealed with that.
  const part = `${path}.part`
  try {
    await mkdir(dirname(path), { recursive: true })
    await writeFile(part, randomBytes(KEY_BYTES).toString('base64'), { mode: 0o600 })
    await chmod(part, 0o600)
    await rename(part, path)
  } catch {
    // the folder can't be written: reading tells
    await rm(part, { force: true }).catch(() => {})
  }
  return read().catch(() => null)
}

export function openSecretStore(folder: string, ring: Keyring | null = systemKeyring()): SecretStore {
  const keys: Partial<Record<KeyPlace, Promise<Buffer | null>>> = {}
  const keyAt = async (place: KeyPlace) => {
    keys[place] ??= place === 'ring' ? ringKey(ring) : fileKey(join(folder, 'secret.key'))
    const key = await keys[place]
    // A key ring can be unlocked later.
    if (!key) delete keys[place]
    return key
  }
  const keyToSealWith = async (): Promise<{ place: KeyPlace; key: Buffer } | null> => {
    for (const place of ['ring', 'file'] as const) {
      const key = await keyAt(place)
      if (key) return { place, key }
    }
    return null
  }

  return {
    canSeal: async () => (await keyToSealWith()) !== null,
    async seal(text) {
      const found = await keyToSealWith()
      if (!found) throw new Error('There is no place for the key that seals secrets')
      const start = randomBytes(12)
      const cipher = createCipheriv('aes-256-gcm', found.key, start)
      const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      const parts = [start, cipher.getAuthTag(), body].map((part) => part.toString('base64'))
      return [FORMAT, found.place, ...parts].join('.')
    },
    async unseal(sealed) {
      const [format, place, start, tag, body] = sealed.trim().split('.')
      if (format !== FORMAT || !start || !tag || body === undefined) throw new Error('Not a sealed text')
      const key = await keyAt(place === 'ring' ? 'ring' : 'file')
      if (!key) throw new Error('The key of this sealed text cannot be read')
      const decipher = createDecipheriv('aes-256-gcm', key, Buffer.from(start, 'base64'))
      decipher.setAuthTag(Buffer.from(tag, 'base64'))
      return Buffer.concat([decipher.update(Buffer.from(body, 'base64')), decipher.final()]).toString('utf8')
    },
  }
}
