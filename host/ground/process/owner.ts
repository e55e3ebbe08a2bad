import { AsyncLocalStorage } from 'node:async_hooks'

const owners = new AsyncLocalStorage<readonly AbortSignal[]>()

export const currentOwners = () => owners.getStore() ?? []

/** Runs work whose programs end with somebody, such as the page that asked for it, however deep they are started. */
export const endingWith = <T>(owner: AbortSignal, work: () => T): T =>
  owners.run([...currentOwners(), owner], work)
