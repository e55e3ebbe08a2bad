import type { World } from './types'

export type * from './types'

const onlyInPage = (what: string) => async () => {
  throw new Error(`${what} geht nur im Fenster von Zerquill.`)
}

/** Filled by the page when it starts. Without one, texts go to the log and nothing is signed in or shown. */
export const world: World = {
  messages: { error: console.error, warning: console.warn, success: console.log, info: console.log },
  media: {
    read: async () => null,
    decode: async () => null,
  },
  account: { token: () => null, address: onlyInPage('Das Konto') },
  editor: {
    commands: () => [],
    isKnown: () => false,
    isEnabled: () => false,
    plan: () => [],
    placesInFormat: () => [],
    enlargedToFill: () => ({}),
    shortcut: () => null,
    panels: () => [],
    mediaSources: () => [],
    looks: () => [],
    showPanel: () => false,
  },
  projects: { retitle: async () => null },
  films: { make: onlyInPage('Das Rendern von Filmen') },
}

export const provideWorld = (parts: Partial<World>): World => Object.assign(world, parts)
