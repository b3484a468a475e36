const happened = async () => (await chrome.storage.local.get('events')).events ?? []
const remember = async (event) => chrome.storage.local.set({ events: [...(await happened()), event.trim()] })
