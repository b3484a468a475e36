const box = document.querySelector('input')
chrome.storage.local.get('loud').then(({ loud = false }) => {
  box.checked = loud
})
box.onchange = () => chrome.storage.local.set({ loud: box.checked })
