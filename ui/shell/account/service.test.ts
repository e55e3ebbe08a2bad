import { expect, test, vi } from 'vitest'

/**
 * Vitest moves vi.mock calls to the top of the file, so an object used in their factories has to
 * be created by vi.hoisted.
 */
const firebaseAuth = vi.hoisted(() => ({ currentUser: null as object | null }))
vi.mock('./cloud', () => ({ accountHome: 'cloud', firebaseAuth, signInServer: 'http://cloud' }))
vi.mock('./google', () => ({ googleCredential: async () => ({ providerId: 'google.com' }) }))
const done = vi.hoisted((): string[] => [])
vi.mock('./apiAddress', () => ({ authApiBaseUrl: async () => 'http://away' }))
vi.mock('./reach', () => ({ isReachable: async () => false }))
vi.mock('firebase/auth', async (original) => ({
  ...(await original<object>()),
  // Never settles, so the reachability check alone can end the login.
  signInWithEmailAndPassword: () => new Promise(() => {}),
  reauthenticateWithCredential: async (_: object, { providerId }: { providerId: string }) =>
    done.push(providerId),
  deleteUser: async () => done.push('deleted'),
}))

test('a sign-in at a cloud that does not answer ends before its client gives up', async () => {
  const { authService } = await import('./service')
  await expect(authService.login('a@b.de', 'x')).rejects.toMatchObject({ code: 'NETWORK_ERROR' })
})

test('settings of a server that does not answer hold nobody up', async () => {
  // A signal that is already aborted replaces the time limit, so the test doesn't wait for it.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(AbortSignal.abort())
  vi.stubGlobal('fetch', async (_: string, { signal }: RequestInit) => signal!.throwIfAborted())
  const { authService } = await import('./service')
  expect(await authService.getAppConfig()).toBeNull()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test.each(['password', 'google.com'])(
  'whoever signs in by %s confirms there that the account goes',
  async (providerId) => {
    const { authService } = await import('./service')
    firebaseAuth.currentUser = { email: 'a@b.de', providerData: [{ providerId }] }
    // Emptied in place, because the mocks push into this very array.
    done.length = 0
    await authService.deleteAccount('x')
    // The order counts: the confirmation has to come before the deletion.
    expect(done).toEqual([providerId, 'deleted'])
  },
)
