/*
 * Makes salted scrypt hashes of passwords and codes and compares texts with them. The cost is not
 * stored beside a hash, so changing `COST` or the length leaves every hash already stored without
 * a match.
 */
import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import type { Hashed } from './records'

const derive = promisify<string, string, number, ScryptOptions, Buffer>(scrypt)
/**
 * Takes about 128 * N * r = 32 MiB, which Node's default limit doesn't allow for, hence the higher
 * `maxmem`.
 */
const COST: ScryptOptions = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 1024 * 1024 }

/**
 * Normalized, so that an "ü" typed as one sign or as "u" with a mark gives the same hash.
 */
const hashWith = (salt: string, text: string) => derive(text.normalize('NFKC'), salt, 32, COST)

export async function hashSecret(text: string): Promise<Hashed> {
  const salt = randomBytes(16).toString('base64')
  return { salt, hash: (await hashWith(salt, text)).toString('base64') }
}

/** Takes as long without a hash as with one, so that nobody learns which accounts exist. */
export async function matchesSecret(text: string, hashed: Hashed | undefined): Promise<boolean> {
  const found = await hashWith(hashed?.salt ?? 'none', text)
  return hashed !== undefined && timingSafeEqual(found, Buffer.from(hashed.hash, 'base64'))
}
