export * from './BlendFilter'
export * from './modes'
