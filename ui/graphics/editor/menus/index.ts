export * from './context'
export { GraphicMenuBar } from './GraphicMenuBar'
export { commandMenuEntries } from './model'
export { newCompParams } from './newComp'
