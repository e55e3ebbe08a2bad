export * from './inspector'
export * from './sidePanels'
