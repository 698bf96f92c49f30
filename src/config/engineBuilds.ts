/**
 * The list of the latest builds of whisper.cpp's server for NVIDIA cards, as GitHub's API answers it:
 * "https://api.github.com/repos/OWNER/REPOSITORY/releases/latest". Empty while nobody publishes them: they are neither
 * offered nor fetched.
 */
export const CUDA_WHISPER_RELEASE: string = "";
