import { type Answer, page, type Site, type Visit } from './site.ts'

interface BasketLine {
  readonly product: string
  readonly colour: string
  readonly size: string
  readonly count: number
}

const header = `<header><b>Lumen & Loom</b><a href="/">Home</a><a href="/products/shirt">Shirts</a><a href="/offers/lamp">Lamps</a>
<form action="/search"><input name="q" aria-label="Search products" placeholder="Search"></form><a href="/basket">Basket</a></header>`
const teasers = Array.from(
  { length: 12 },
  (_, index) =>
    `<li><a href="/products/shirt?from=${index}">Others also bought no. ${index + 1}</a> €${19 + index}.90</li>`,
).join('')

/** Variants and a basket of its own script, and a banner that lies over the button until somebody answers it. */
export class Shop implements Site {
  readonly basket: BasketLine[] = []
  readonly orders: { readonly lines: readonly BasketLine[]; readonly street: string }[] = []

  answer({ method, path, body }: Visit): Answer | undefined {
    if (path === '/offers/lamp') return lampOffer
    if (path === '/products/shirt') return shirt
    if (path === '/api/basket' && method === 'POST') {
      this.basket.push(body as unknown as BasketLine)
      return { data: { count: this.basket.length } }
    }
    if (path === '/basket') return this.#basketPage()
    if (path === '/checkout' && method === 'GET') return checkout
    if (path === '/checkout') {
      this.orders.push({ lines: this.basket.splice(0), street: String(body.street) })
      return page({ title: 'Thank you', body: `${header}<main><h1>Thank you for your order</h1></main>` })
    }
    return path === '/' ? page({ title: 'Lumen & Loom', body: `${header}<main>Welcome</main>` }) : undefined
  }

  #basketPage(): string {
    const rows = this.basket.map(
      ({ product, colour, size, count }) =>
        `<tr><td>${product}</td><td>${colour}, ${size}</td><td>${count}</td></tr>`,
    )
    const body = `${header}<main><h1>Your basket</h1><table>${rows.join('')}</table><p><a href="/checkout">Go to checkout</a></p></main>`
    return page({ title: 'Basket', body })
  }
}

/** The same lamp for less, but not with what it costs to have it sent. */
const lampOffer = page({
  title: 'Reading lamp Alma | Lumen & Loom',
  body: `${header}<main><h1>Reading lamp Alma</h1><p>Brass, 42 cm, with a switch in the cord.</p>
<p><s>€69.00</s> <b>€49.90</b></p><p>Shipping: €12.50</p><button>Add to basket</button><h2>Customers also like</h2><ul>${teasers}</ul></main>`,
})

const shirt = page({
  title: 'Linen shirt | Lumen & Loom',
  body: `${header}<main><h1>Linen shirt</h1><p>€59.00</p>
<div role="radiogroup" aria-label="Colour">${['White', 'Blue', 'Moss'].map((each) => `<div role="radio" tabindex="0" aria-checked="false" data-colour="${each}" style="display:inline-block;padding:8px;border:1px solid">${each}</div>`).join(' ')}</div>
<label>Size <select id="size"><option value="">Choose</option><option>S</option><option>M</option><option>L</option></select></label>
<div>Quantity <button id="less" aria-label="Fewer">−</button> <output id="count">1</output> <button id="more" aria-label="More">+</button></div>
<p id="note" role="status"></p><button id="add" style="position:fixed;bottom:20px;right:24px">Add to basket</button>
<h2>Customers also like</h2><ul>${teasers}</ul></main>
<div id="cookies" role="region" aria-label="Cookies" style="position:fixed;z-index:3;left:0;right:0;bottom:0;padding:24px;background:#fd9">We value your privacy.
<button id="deny">Only necessary</button> <button id="allow">Accept all</button></div>`,
  script: `
const find = (id) => document.getElementById(id)
const chosen = { product: 'Linen shirt', count: 1 }
for (const id of ['deny', 'allow']) find(id).addEventListener('click', () => find('cookies').remove())
for (const radio of document.querySelectorAll('[role=radio]')) radio.addEventListener('click', () => {
  for (const each of document.querySelectorAll('[role=radio]')) each.setAttribute('aria-checked', each === radio)
  chosen.colour = radio.dataset.colour
})
const step = (by) => () => { chosen.count = Math.max(1, chosen.count + by); find('count').textContent = chosen.count }
find('less').addEventListener('click', step(-1))
find('more').addEventListener('click', step(1))
find('size').addEventListener('change', ({ target }) => { chosen.size = target.value })
find('add').addEventListener('click', async () => {
  if (!chosen.colour || !chosen.size) { find('note').textContent = 'Choose a colour and a size first.'; return }
  find('add').disabled = true
  await fetch('/api/basket', { method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify(chosen) })
  find('add').disabled = false
  find('note').innerHTML = 'In your basket. <a href="/basket">View basket</a>'
})`,
})

const checkout = page({
  title: 'Checkout',
  body: `${header}<main><h1>Checkout</h1><form method="post"><label>Street and number <input name="street" required></label>
<label>Town <input name="town" required></label><button>Place order</button></form></main>`,
})

/** Another shop. */
export class Outlet implements Site {
  answer({ path }: Visit): Answer | undefined {
    if (path !== '/p/alma') return undefined
    return page({
      title: 'Alma reading lamp - Outlet',
      body: `<main><h1>Alma reading lamp</h1><div><span>Our price</span> <strong>€55.00</strong></div>
<div>Delivery is free.</div><button>Buy now</button></main>`,
    })
  }
}
