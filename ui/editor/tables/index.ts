export * from './inspector'
export * from './sidePanels'
export * from './textAnimators'
export * from './uiBridge'
