/*
 * Serves the account API on a local port until a signal comes or the parent process is gone.
 * Arguments name the data folder, the port file and the parent; the environment brings the secret
 * and the cloud sign-in. The order matters: the server listens first, then its port is told by
 * file and by output, and then the wait for the end begins.
 */
import { once } from 'node:events'
import { readFile, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { isRecord, mayFail } from '@/common/basics'
import { SECRET_VARIABLE } from '@/host/accounts'
import { createAccountApi, createTokenCheck } from '@/platform/accounts'
import { isRunning } from '@/platform/processes'
import { ORIGIN } from '@/platform/shell/origin'

const PARENT_EVERY_MS = 1000
const KEY_NAMES = ['pexelsApiKey', 'pixabayApiKey', 'freesoundApiKey', 'jamendoClientId']

/** Keys that whoever runs this installation gives to all its users. */
async function stockKeys(dataDir: string): Promise<Record<string, string>> {
  // A missing file counts as an empty object, while one that is there has to hold valid JSON.
  const text = await readFile(join(dataDir, 'stock-media.json'), 'utf8').catch(() => '{}')
  const given: unknown = JSON.parse(text)
  // The result has each of the names, with '' for one that is absent or no string; other entries
  // of the file are left out.
  return Object.fromEntries(
    KEY_NAMES.map((name) => [name, isRecord(given) && typeof given[name] === 'string' ? given[name] : '']),
  )
}

function cloudSignIn() {
  const { VITE_FIREBASE_API_KEY: apiKey, FIREBASE_AUTH_EMULATOR_HOST: emulator } = process.env
  // The key decides: an emulator's address alone turns no cloud sign-in on.
  if (!apiKey) return undefined
  const service = 'identitytoolkit.googleapis.com'
  return { apiKey, address: emulator ? `http://${emulator}/${service}` : `https://${service}` }
}

/** The account backend: a program of its own, which ends with the one that started it. */
export async function runAccountBackend(args: readonly string[]): Promise<void> {
  const { values } = parseArgs({
    args: [...args],
    options: {
      'data-dir': { type: 'string' },
      'port-file': { type: 'string' },
      'parent-pid': { type: 'string' },
    },
  })
  const { 'data-dir': dataDir = '.', 'port-file': portFile, 'parent-pid': parent } = values
  const secret = process.env[SECRET_VARIABLE]
  const answer = createAccountApi({
    origin: ORIGIN,
    isSignedIn: createTokenCheck({
      secret: secret ? Buffer.from(secret, 'hex') : undefined,
      cloud: cloudSignIn(),
    }),
    stockKeys: () => stockKeys(dataDir),
  })
  const server = createServer((request, response) => void answer(request, response))
  // Port 0 lets the system choose a free one, which address() can tell only once the server
  // listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const { port } = server.address() as AddressInfo
  // On a full disk, whoever has started it hears of the port all the same.
  if (portFile) await mayFail('The port could not be noted:', () => writeFile(portFile, String(port)))
  // Has to match the announcement pattern that the host looks for in this output.
  console.log(`ZQ_API_PORT=${port}`)

  const closing = new Promise<void>((resolve) => {
    for (const signal of ['SIGTERM', 'SIGINT'] as const) process.once(signal, () => resolve())
    // Without a pid, only a signal ends the wait.
    if (parent) setInterval(() => isRunning(Number(parent)) || resolve(), PARENT_EVERY_MS)
  })
  await closing
  // With close alone, the server would wait for requests still in progress.
  server.closeAllConnections()
  server.close()
}
