export * from './textAnimators'
export * from './uiBridge'
