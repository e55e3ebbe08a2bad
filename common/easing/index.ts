export * from './between'
export * from './bezier'
export * from './course'
export * from './easing'
