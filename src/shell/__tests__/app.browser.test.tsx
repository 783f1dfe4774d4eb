/*
 * Runs the whole app in a real browser with a fake phone and checks what navigation does to the
 * tab layers, the tab bar and the theme. One app is mounted for all tests, so its state carries
 * over; before each test it returns to the home tab and waits for transitions to end. Tests look
 * at `inert`, ARIA attributes, styles and running animations, and stop the animation clock where a
 * state in mid-transition matters.
 */
import { createRoot } from 'react-dom/client'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { tellBrowser } from '../../../tests/fixtures/tellBrowser'
import { waitFor } from '../../../tests/fixtures/waitFor'
import '../../ui/styles/index.css'
import { markReaderExit } from '../../platform/navigation/readerExit'
import { navigateTo } from '../../platform/navigation/routeStore'
import { setTheme } from '../../platform/theme/themeStore'
import { fakePhone } from './phone'

const phone = fakePhone()
const host = document.createElement('div')
/**
 * Does nothing until the app is mounted, so the final cleanup also works when the setup fails
 * early.
 */
let unmount = () => {}

beforeAll(async () => {
  document.body.append(host)
  location.hash = '#/'
  // Imported here rather than at the top, so that `fakePhone()` has run before the app's module is
  // evaluated.
  const { App } = await import('../App')
  const root = createRoot(host)
  root.render(<App />)
  unmount = () => root.unmount()
  await waitFor(() => expect(host.querySelector('h1')?.textContent).toBe('Vantrel'))
  // A switch waits for the page's code, and meanwhile the warm-up would pass for its fade.
  await import('../../library/shelf/BookshelfScreen')
})
afterAll(() => unmount())
beforeEach(async () => {
  navigateTo('/')
  await settled()
})

const layer = (path: string) => host.querySelector<HTMLElement>(`[data-tab-page="${path}"]`)!
const tab = (name: string) => page.getByRole('button', { name, exact: true })
const content = () => host.querySelector<HTMLElement>('[data-route-content]')!
/**
 * Counts the element's own animations; those of its descendants are not included.
 */
const running = (element: Element) => element.getAnimations().length
/** Not a skeleton's endless pulse: the hidden bookstore shows one until a cold server has its catalog. */
const isTransition = ({ playState, effect }: Animation) =>
  playState === 'running' && effect?.getTiming().iterations !== Number.POSITIVE_INFINITY
/**
 * Resolves once no finite animation is running anywhere in the document.
 */
const settled = () =>
  waitFor(() => expect(document.getAnimations().filter(isTransition)).toEqual([]))

/** Stops the clock of all animations, which a busy machine would finish before anybody has looked. */
async function holdAnimations(): Promise<() => Promise<void>> {
  const playAt = (playbackRate: number) =>
    tellBrowser('Animation.setPlaybackRate', { playbackRate })
  // Registered before the clock stops, so a failing test cannot leave the next ones frozen.
  onTestFinished(() => playAt(1))
  await playAt(0)
  return () => playAt(1)
}

test('two tabs fade into each other, then the former one is out of reach', async () => {
  const home = layer('/')
  const playOn = await holdAnimations()
  await tab('阅读').click()
  // Not the bookshelf's animation: the warm-up after the start plays one there as well.
  await waitFor(() => expect(home.ariaHidden).toBe('true'))
  await waitFor(() => expect(running(layer('/bookshelf'))).toBeGreaterThan(0))
  // During the fade the former tab stays fully opaque below, at z-index 1, while the new one fades
  // in above it at 2.
  expect([home.style.zIndex, home.style.opacity]).toEqual(['1', '1'])
  // A switch between tabs leaves the content layer for other pages without animation.
  expect([layer('/bookshelf').style.zIndex, running(content())]).toEqual(['2', 0])
  await playOn()
  await waitFor(() => expect(home.inert).toBe(true))
  expect([home.style.opacity, running(home), layer('/bookshelf').inert]).toEqual(['0', 0, false])
  // The same element as before: the tab was hidden, not built anew.
  expect(layer('/')).toBe(home)
})

test('a change of mind during a fade ends on the last tab alone', async () => {
  // The clicks do not wait for the fades, so several may overlap.
  for (const name of ['阅读', '发现', '设置']) await tab(name).click()
  await waitFor(() => {
    const tabs = [...host.querySelectorAll<HTMLElement>('[data-tab-page]')]
    const open = tabs.filter((element) => !element.inert)
    // Comparing the whole list also catches a former tab that has stayed reachable.
    expect(open.map((element) => element.dataset.tabPage)).toEqual(['/settings'])
  })
})

test('the tab bar makes room for the keyboard, but not for a smaller window', async () => {
  const field = document.createElement('input')
  // A new page takes the focus when it is ready, but never from its own fields.
  layer('/').append(field)
  const bar = page.getByRole('navigation')
  // A busy browser tells the page of its new size some time after the size has changed.
  const resize = async (height: number) => {
    // The listener is added before the resize, so the event cannot be missed.
    const told = new Promise((resolve) =>
      window.addEventListener('resize', resolve, { once: true }),
    )
    await page.viewport(390, height)
    await told
  }
  await resize(800)
  // No field has the focus yet, so going from 800 to 600 counts as a smaller window and the bar
  // stays.
  await resize(600)
  await expect.element(bar).toBeVisible()
  field.focus()
  // With the focus in a field, the same kind of shrinking counts as the keyboard and the bar gives
  // up its height.
  await resize(400)
  await waitFor(() => expect(host.querySelector('.tab-bar')?.clientHeight).toBe(0))
  await resize(600)
  await expect.element(bar).toBeVisible()
  await resize(400)
  await waitFor(() => expect(host.querySelector('.tab-bar')?.clientHeight).toBe(0))
  // The height is still 400 here, so losing the focus alone must bring the bar back.
  field.blur()
  await expect.element(bar).toBeVisible()
  // The home layer lives on into the following tests, so the field must not stay in it.
  field.remove()
})

test('pages below the tabs zoom in and hide every tab', async () => {
  // With the clock stopped, the zoom cannot end before it is counted.
  await holdAnimations()
  navigateTo('/decks')
  await waitFor(() => expect(running(content())).toBe(1))
  expect(host.querySelectorAll('[data-tab-page]:not([inert])')).toHaveLength(0)
  expect(host.querySelector('.tab-bar')).toBeNull()
})

test('a closed book plays its own arrival, once', async () => {
  navigateTo('/epub/9')
  await settled()
  const playOn = await holdAnimations()
  // Comes before the navigation, which then shows the arrival from a book instead of the usual
  // change of tabs.
  markReaderExit()
  navigateTo('/bookshelf')
  await waitFor(() => expect(content().style.animation).toContain('readerExitArrival'))
  await playOn()
  // The style is cleared after playing, so the arrival does not run a second time.
  await waitFor(() => expect(content().style.animation).toBe(''))
})

test('a word link from the notebook lies above it; one without its word stands alone', async () => {
  // With the word in the navigation state, the notebook's layer stays reachable and nothing
  // animates; the same path without it makes that layer inert.
  navigateTo('/word-link/4', { state: { word: { id: 4 } } })
  await waitFor(() => expect(layer('/staging').inert).toBe(false))
  expect(running(content())).toBe(0)
  navigateTo('/word-link/4')
  await waitFor(() => expect(layer('/staging').inert).toBe(true))
})

test('a typed URL takes an open sheet of a tab page along', async () => {
  navigateTo('/settings')
  await waitFor(() => expect(layer('/settings').ariaHidden).toBe('false'))
  await settled()
  const closed = vi.fn()
  window.addEventListener('nuvik:close-overlays', closed)
  // Setting the hash directly stands for a typed URL, since it bypasses `navigateTo`.
  location.hash = '#/'
  await waitFor(() => expect(layer('/').inert).toBe(false))
  await waitFor(() => expect(closed).toHaveBeenCalledTimes(1))
  navigateTo('/settings')
  await settled()
  // Still one call: going back through `navigateTo` does not send the event again.
  expect(closed).toHaveBeenCalledTimes(1)
  window.removeEventListener('nuvik:close-overlays', closed)
})

test('the theme follows the phone only while the user wants that', async () => {
  const theme = () => document.documentElement.dataset.theme
  // Following the phone has to be switched on before the phone announces its theme.
  setTheme('system')
  phone.emit('systemThemeChanged', { theme: 'dark' })
  await waitFor(() => expect(theme()).toBe('dark'))
  expect(phone.calls).toEqual(
    expect.arrayContaining([
      'set vesk_theme system',
      'setStyle DARK',
      'setWindowBackground #1A1C1E',
    ]),
  )
  setTheme('light')
  await waitFor(() => expect(theme()).toBe('light'))
  // Empties the array in place, so the check below sees just the calls made from here on.
  phone.calls.length = 0
  setTheme('light')
  phone.emit('systemThemeChanged', { theme: 'light' })
  // Differs from the chosen theme, so it would show if the phone were still being followed.
  phone.emit('systemThemeChanged', { theme: 'dark' })
  expect([theme(), phone.calls]).toEqual(['light', []])
})
