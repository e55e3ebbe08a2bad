export { exportLottieBasedMogrt } from './mogrt'
