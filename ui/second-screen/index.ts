/** The host opens this page on another screen. */
export const isSecondScreen = () => location.hash === '#/second-screen'

export const startSecondScreen = () => import('./SecondScreen').then((page) => page.showSecondScreen())
