export * from './bezier'
export * from './easing'
