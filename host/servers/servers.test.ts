/*
 * Puts entries as people type them through `changed` and checks what would be stored: which key
 * outlives a change of address, how addresses are evened out and what is refused. Each case is a
 * plain call that hands back a new object, so the shared starting settings serve several tables.
 * Only the key of the model also depends on the environment.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { changed } from '.'

const before = { modelAddress: 'http://one:1234', modelKey: 'sk-one', modelName: 'm' }

// Servers are compared by origin: a further path on port 1234 of the same host keeps the key. A
// key entered along with an address is put in after the old one was dropped, so it stays.
it.each([
  ['another server never gets the key of the one before', { modelAddress: 'http://two:1234' }, undefined],
  ['another path of the same server keeps it', { modelAddress: 'http://one:1234/api' }, 'sk-one'],
  ['one that comes along counts', { modelAddress: 'two:1234', modelKey: ' "sk-two" ' }, 'sk-two'],
  ['an emptied address goes back to the environment without it', { modelAddress: '' }, undefined],
])('%s', (_, changes, key) => {
  expect(changed(before, changes).modelKey).toBe(key)
})

// Without a stored address the one of the environment counts as the server before. If that is
// empty, too, there is nothing to compare and the key stays.
it.each([
  ['', 'sk-one'],
  ['http://one:1234', 'sk-one'],
  ['http://two:1234', undefined],
])('a key that was pasted before its address stays, unless it is for %s of the environment', (used, key) => {
  vi.stubEnv('QWEN_BASE_URL', used)
  // Emptied as well, since it steps in when the first variable is empty.
  vi.stubEnv('BASE_URL', '')
  const pasted = changed({}, { modelKey: 'sk-one' })
  expect(changed(pasted, { modelName: 'm' }).modelKey).toBe('sk-one')
  expect(changed(pasted, { modelAddress: 'one:1234' }).modelKey).toBe(key)
  vi.unstubAllEnvs()
})

// Without a protocol, a name of the internet gets https, while "pc.local" gets http. A "/v1" at
// the end goes, so "openrouter.ai/api/v1" leaves "/api"; port 80 is the default of http and drops
// out of the origin.
it.each([
  ['localhost:11434', 'http://localhost:11434'],
  ['https://models.example/v1/', 'https://models.example'],
  ['openrouter.ai/api/v1', 'https://openrouter.ai/api'],
  ['pc.local', 'http://pc.local'],
  [' „https//models.example:8443“\u200b', 'https://models.example:8443'],
  ['http:/[::1]:80/x', 'http://[::1]/x'],
  ['http://10.0.0.7:8000/team/v1/chat/completions', 'http://10.0.0.7:8000/team'],
])('the address %s is used as %s', (typed, address) => {
  expect(changed({}, { modelAddress: typed })).toEqual({ modelAddress: address })
})

it.each([
  [{ modelAddress: 'file:///etc/passwd' }, /keine Adresse/],
  [{ modelAddress: 'mein Server' }, /keine Adresse/],
  [{ generation: '%USER%/ComfyUI' }, /keine Adresse/],
  [{ generation: 'ftp://192.168.1.5/ComfyUI' }, /keine Adresse/],
])('%o is refused', (changes, reason) => {
  expect(() => changed(before, changes)).toThrow(reason)
})

it.each([
  ['/opt/ComfyUI', '/opt/ComfyUI'],
  ['"/opt/My ComfyUI"', '/opt/My ComfyUI'],
  ['~/ComfyUI', join(homedir(), 'ComfyUI')],
  ['localhost:8199', 'http://127.0.0.1:8199'],
  ['192.168.1.5:8188/', 'http://192.168.1.5:8188'],
])('the generation server %s is used as %s', (generation, used) => {
  expect(changed({}, { generation }).generation).toBe(used)
})
