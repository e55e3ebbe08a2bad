export * from './inspector'
export * from './side-panels'
export * from './text-animators'
export * from './ui-bridge'
