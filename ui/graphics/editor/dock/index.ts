export * from './GraphicDock'
export * from './registry'
