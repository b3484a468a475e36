document.querySelector('input').oninput = () => {
  onbeforeunload = (event) => event.preventDefault()
}
