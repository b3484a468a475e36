/** For tests without a browser, before whatever looks at the window's size. */
Object.assign(globalThis, { innerWidth: 430, innerHeight: 930 })
