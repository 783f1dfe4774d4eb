/** Messages to one window keep their order, so all earlier ones have arrived when this resolves. */
export function passMessage(target: Window): Promise<void> {
  const marker = Math.random()
  return new Promise((resolve) => {
    target.addEventListener('message', function listen({ data }) {
      if (data !== marker) return
      target.removeEventListener('message', listen)
      resolve()
    })
    target.postMessage(marker, '*')
  })
}
