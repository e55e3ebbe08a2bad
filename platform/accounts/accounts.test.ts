/*
 * Drives the Firebase client SDK against the account service over a real local HTTP server, so
 * both the protocol and what ends up in storage are checked. `start` joins service, server and
 * client and sets the shared `auth`, `address` and `stop`. `stored` plays the disk and `now` the
 * clock, which tests move by hand. Each test begins with empty storage; `stop` followed by `start`
 * inside a test keeps `stored` and so acts as a restart.
 */
import { once } from 'node:events'
import http from 'node:http'
import type { AddressInfo } from 'node:net'
import { deleteApp, initializeApp } from 'firebase/app'
import {
  type Auth,
  applyActionCode,
  confirmPasswordReset,
  connectAuthEmulator,
  createUserWithEmailAndPassword,
  initializeAuth,
  inMemoryPersistence,
  signInWithEmailAndPassword,
  signOut,
  updatePassword,
  updateProfile,
} from 'firebase/auth'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { type Account, createAccountService } from './index'

const EMAIL = 'ada@example.com'
let stored: Account[]
let now: number
let auth: Auth
let address: string
let stop: () => Promise<void>

async function start() {
  const service = createAccountService({
    storage: {
      // Cloned on the way in and out, so the service shares no object with the test: a change that
      // it doesn't write is missing from `stored` and lost after a restart.
      read: async () => structuredClone(stored),
      write: async (accounts) => {
        stored = structuredClone(accounts)
      },
    },
    // Asked anew at each call, so `now += ...` reaches the running service at once.
    now: () => now,
  })
  const server = http.createServer((request, response) =>
    service.answer(request, response, new URL(request.url!, 'http://x')),
  )
  // Port 0 takes any free port; which one it is can be read only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const app = initializeApp({ apiKey: 'local', projectId: 'p' }, String(Math.random()))
  // The session lives in memory only, so after a restart the client has to sign in through the
  // service again.
  auth = initializeAuth(app, { persistence: inMemoryPersistence })
  connectAuthEmulator(auth, address, { disableWarnings: true })
  stop = async () => {
    await deleteApp(app)
    // Kept-alive connections would otherwise hold the server open.
    server.closeAllConnections()
    server.close()
  }
}

beforeEach(async () => {
  stored = []
  now = Date.now()
  await start()
})
afterEach(() => stop())

/**
 * Asks without the SDK, whose calls for sending a code don't hand the code back. A refusal comes
 * back as `error` instead of being thrown.
 */
async function ask(requestType: string, email = EMAIL) {
  const answer = await fetch(`${address}/identitytoolkit.googleapis.com/v1/accounts:sendOobCode?key=local`, {
    method: 'POST',
    body: JSON.stringify({ requestType, email }),
  })
  return (await answer.json()) as { oobCode: string; error?: { message: string; code: number } }
}

const register = () => createUserWithEmailAndPassword(auth, EMAIL, 'Geheim123')
/**
 * A well-formed code that surely differs: '000000' gives '000001', every other code gives
 * '000000'.
 */
const wrong = (code: string) => (code === '000000' ? '000001' : '000000')

it('lets a new person in after the code was confirmed, also after a restart', async () => {
  const { user } = await register()
  await updateProfile(user, { displayName: 'Ada' })
  expect(user.emailVerified).toBe(false)
  const { oobCode } = await ask('VERIFY_EMAIL')
  expect(oobCode).toMatch(/^\d{6}$/)
  await signOut(auth)
  await applyActionCode(auth, `${EMAIL}/${oobCode}`)

  await stop()
  await start()
  // Written with other capitals than at registration, since the service compares addresses in
  // lower case.
  const again = await signInWithEmailAndPassword(auth, 'Ada@Example.com', 'Geheim123')
  expect(again.user).toMatchObject({ emailVerified: true, displayName: 'Ada', email: EMAIL })
  // `true` forces a refresh, so the refresh token is tried as well.
  expect(await again.user.getIdToken(true)).toBeTruthy()
})

it('keeps neither passwords nor codes as they are', async () => {
  await register()
  const { oobCode } = await ask('VERIFY_EMAIL')
  const text = JSON.stringify(stored)
  expect(text).toContain(EMAIL)
  expect(text).not.toContain('Geheim123')
  // The quotes look for the code as a whole value; the same six digits inside a time or a hash
  // would not count.
  expect(text).not.toContain(`"${oobCode}"`)
})

// Every try costs one slow key derivation, for which the long timeout leaves room.
it('refuses wrong passwords, and after many of them also the right one for a while', async () => {
  await register()
  const signIn = (password: string) => signInWithEmailAndPassword(auth, EMAIL, password)
  for (let count = 0; count < 10; count++)
    await expect(signIn('falsch1')).rejects.toMatchObject({ code: 'auth/invalid-credential' })
  // The eleventh try has the right password and is still refused, because the address is checked
  // before the password.
  await expect(signIn('Geheim123')).rejects.toMatchObject({ code: 'auth/too-many-requests' })
  now += 5 * 60_000
  await signIn('Geheim123')
}, 300_000)

it('makes one account an address', async () => {
  const both = await Promise.allSettled([register(), register()])
  // Sorted, because either of the two requests may win.
  expect(both.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  expect(stored).toHaveLength(1)
})

describe('a code', () => {
  const confirm = (code: string) => applyActionCode(auth, `${EMAIL}/${code}`)
  const refusal = (code: string) => expect.objectContaining({ code })

  it('counts once', async () => {
    await register()
    const { oobCode } = await ask('VERIFY_EMAIL')
    await confirm(oobCode)
    await expect(confirm(oobCode)).rejects.toEqual(refusal('auth/code-used'))
  })

  it('ends after ten minutes', async () => {
    await register()
    const { oobCode } = await ask('VERIFY_EMAIL')
    // Exactly ten minutes: the end itself already counts as expired.
    now += 10 * 60_000
    await expect(confirm(oobCode)).rejects.toEqual(refusal('auth/expired-action-code'))
  })

  it('ends after five wrong tries', async () => {
    await register()
    const { oobCode } = await ask('VERIFY_EMAIL')
    // Four wrong tries leave one. The fifth uses it up and says so, and from then on the right
    // code is refused too.
    for (let count = 0; count < 4; count++)
      await expect(confirm(wrong(oobCode))).rejects.toEqual(refusal('auth/invalid-action-code'))
    await expect(confirm(wrong(oobCode))).rejects.toEqual(refusal('auth/max-attempts'))
    await expect(confirm(oobCode)).rejects.toEqual(refusal('auth/max-attempts'))
  })

  it('comes at most once a minute and ten times a day', async () => {
    await register()
    // Ten rounds move the clock by only ten minutes. The request after them has waited its full
    // minute, so what it meets is the daily limit, told apart by 429 instead of 400.
    for (let count = 0; count < 10; count++) {
      expect((await ask('VERIFY_EMAIL')).oobCode).toBeTruthy()
      expect((await ask('VERIFY_EMAIL')).error).toMatchObject({ code: 400 })
      now += 60_000
    }
    expect((await ask('VERIFY_EMAIL')).error).toMatchObject({ code: 429 })
  })

  it('sets a new password and ends older sessions', async () => {
    const { user } = await register()
    const { oobCode } = await ask('PASSWORD_RESET')
    await confirmPasswordReset(auth, `${EMAIL}/${oobCode}`, 'Neu12345')
    // The forced refresh makes the client go to the service, where the older session is closed.
    await expect(user.getIdToken(true)).rejects.toMatchObject({ code: 'auth/user-token-expired' })
    await signInWithEmailAndPassword(auth, EMAIL, 'Neu12345')
  })
})

it('stays signed in while the password changes', async () => {
  const { user } = await register()
  // The service closes the old session here too, but its answer brings new tokens, with which the
  // same `user` goes on.
  await updatePassword(user, 'Anders123')
  expect(await user.getIdToken(true)).toBeTruthy()
  await signInWithEmailAndPassword(auth, EMAIL, 'Anders123')
})

it('refuses a token it did not sign', async () => {
  const { user } = await register()
  // Real head and signature around exchanged claims: the account exists and the expiry is far off,
  // so only the signature can give the token away.
  const [head, , signature] = (await user.getIdToken()).split('.')
  const claims = Buffer.from(JSON.stringify({ sub: stored[0]!.id, exp: 9e9 })).toString('base64url')
  const answer = await fetch(`${address}/identitytoolkit.googleapis.com/v1/accounts:delete?key=local`, {
    method: 'POST',
    body: JSON.stringify({ idToken: `${head}.${claims}.${signature}` }),
  })
  expect(answer.status).toBe(400)
  expect(stored).toHaveLength(1)
})
