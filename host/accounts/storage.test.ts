/*
 * Checks that a missing or damaged account file doesn't keep people from signing in or
 * registering. Each case writes accounts, spoils the file, and then reads and writes it through a
 * fresh storage in a folder of its own.
 */
import { mkdtemp, readdir, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Account } from '@/platform/accounts'
import { accountStorage } from './storage'

const eva = { email: 'eva@example.org' } as Account

test.each<[string, Account[][], string, Account[]]>([
  ['nobody has registered yet', [], '', []],
  ['the file is damaged', [[eva], [eva]], '{"acc', [eva]],
  ['the file holds something else', [[eva], [eva]], '{}', [eva]],
  ['the only file there ever was is damaged', [[eva]], '{"acc', []],
])('when %s, people can sign in or register', async (_, writes, damage, found) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const folder = await mkdtemp(join(tmpdir(), 'zq-accounts-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  // The second write matters: after it an earlier list exists to fall back on, while after a
  // single one nothing is left.
  for (const accounts of writes) await accountStorage(folder).write(accounts)
  if (damage) await writeFile(join(folder, 'accounts.json'), damage)
  const storage = accountStorage(folder)
  expect(await storage.read()).toEqual(found)
  // The first reading sets the damaged file aside, so the second one meets another state and must
  // still find the same.
  expect(await storage.read()).toEqual(found)
  await storage.write([...found, eva])
  // Neither the group nor others may have any right to the file, also after it was written anew.
  expect((await stat(join(folder, 'accounts.json'))).mode & 0o77).toBe(0)
  const kept = (await readdir(folder)).filter((name) => name.includes('.damaged-'))
  expect(kept).toHaveLength(damage ? 1 : 0)
})
