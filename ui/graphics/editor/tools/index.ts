export * from './GraphicToolsPanel'
export * from './tools'
