// Lets a browser that registers it open the site offline. No page does so: updates and signed-in
// answers would have to be thought through first.
const CACHE_NAME = 'sorbalith-v1'
const ASSETS = ['/']

/** The development server changes its modules without changing their URLs. */
const DEVELOPMENT = /^https?:\/\/(localhost|127\.0\.0\.1)(:\d+)?\/(@|node_modules\/|src\/)/

self.addEventListener('install', (event) => {
  event.waitUntil(caches.open(CACHE_NAME).then((cache) => cache.addAll(ASSETS)))
  self.skipWaiting()
})

self.addEventListener('activate', (event) => {
  event.waitUntil(deleteOldCaches())
})

self.addEventListener('fetch', (event) => {
  const { request } = event
  // What a signed-in user is told must not outlive the session.
  if (request.headers.has('Authorization')) return
  if (!/^https?:\/\//.test(request.url) || DEVELOPMENT.test(request.url)) return
  event.respondWith(answer(request))
})

async function deleteOldCaches() {
  const names = await caches.keys()
  await Promise.all(names.filter((name) => name !== CACHE_NAME).map((name) => caches.delete(name)))
}

/** @param {Request} request */
async function answer(request) {
  try {
    const known = await caches.match(request)
    if (known) return known
    const response = await fetch(request)
    // A full store only means that the answer comes from the network again.
    if (response.ok && request.method === 'GET') keep(request, response.clone()).catch(() => {})
    return response
  } catch (error) {
    const root = await caches.match('/')
    if (root) return root
    throw error
  }
}

/** @param {Request} request @param {Response} response */
async function keep(request, response) {
  const cache = await caches.open(CACHE_NAME)
  await cache.put(request, response)
}
