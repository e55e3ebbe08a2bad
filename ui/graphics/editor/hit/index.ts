export * from './hitTest'
export * from './outline'
export * from './pickable'
export * from './viewGeometry'
